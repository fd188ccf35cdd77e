// How the benchmark tells its figures.

/** `details` are the times behind the ratio; they say little on a busy machine. */
export function report(what: string, ratio: number, limit: number, details = ""): void {
  const mark = ratio <= limit ? "✔" : "✖";
  console.log(`${mark} ${what}: ${ratio.toFixed(2)} (höchstens ${limit})${details}`);
}

export function middle(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
