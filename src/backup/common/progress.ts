// How far long work is.

/** Answers what hears of every portion; `onShare` hears which share of the total is done, from 0 to 1. */
export function countTo(total: number, onShare: (share: number) => void): (amount: number) => void {
  let done = 0;
  return (amount) => {
    done += amount;
    onShare(Math.min(1, done / total));
  };
}

/** Turns shares into whole percent, each of which is told once. */
export function inPercent(onPercent: (percent: number) => void): (share: number) => void {
  let told = -1;
  return (share) => {
    const percent = Math.floor(share * 100);
    if (percent === told) return;
    told = percent;
    onPercent(percent);
  };
}
