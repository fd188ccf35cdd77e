/** In milliseconds. What the clock on the wall says also depends on what else the machine has to do. */
export function processorTime(work: () => void): number {
  const before = process.cpuUsage();
  work();
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000;
}
