// How the benchmark tells its figures.

/** `details` are the times behind the ratio; they say little on a busy machine. */
export function report(what: string, ratio: number, limit: number, details = ""): void {
  const mark = ratio <= limit ? "✔" : "✖";
  console.log(`${mark} ${what}: ${ratio.toFixed(2)} (höchstens ${limit})${details}`);
}

export function reportFigures(what: string, figures: number[], limit: number, unit = "ms"): void {
  const mark = Math.max(...figures) <= limit ? "✔" : "✖";
  const shown = figures.map((figure) => Math.round(figure)).join(" und ");
  console.log(`${mark} ${what}: ${shown} ${unit} (höchstens ${limit})`);
}

export function middle(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;
}
