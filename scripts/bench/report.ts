// How the benchmark tells its figures.

/** `details` are the times behind the ratio; they say little on a busy machine. */
export function report(what: string, ratio: number, limit: number, details = ""): void {
  const mark = ratio <= limit ? "✔" : "✖";
  console.log(`${mark} ${what}: ${ratio.toFixed(2)} (höchstens ${limit})${details}`);
}

/** In milliseconds. */
export function reportTimes(what: string, times: number[], limit: number): void {
  const mark = Math.max(...times) <= limit ? "✔" : "✖";
  const shown = times.map((time) => Math.round(time)).join(" und ");
  console.log(`${mark} ${what}: ${shown} ms (höchstens ${limit})`);
}

export function middle(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
