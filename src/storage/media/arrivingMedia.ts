interface Arrival {
  firstTry: Promise<void>;
  endTry(): void;
}

function newArrival(): Arrival {
  let endTry = () => {};
  const firstTry = new Promise<void>(resolve => {
    endTry = resolve;
  });
  return { firstTry, endTry };
}

const arrivals = new Map<string, Arrival>();

/**
 * Results that show already, by their links, while they are on their way into files. A picture's thumbnail comes with
 * the file, and whoever shows small pictures waits for it: by their links half a dozen in 4K hold the page for minutes.
 */
export const arrivingMedia = {
  has: (link: string) => arrivals.has(link),
  add(link: string) {
    if (!arrivals.has(link)) arrivals.set(link, newArrival());
  },
  /** Ends when the file is there, and also when it could not be stored at once. That is tried again later. */
  firstTry: (link: string) => arrivals.get(link)?.firstTry,
  endTry: (link: string) => arrivals.get(link)?.endTry(),
  delete(link: string) {
    arrivals.get(link)?.endTry();
    arrivals.delete(link);
  },
};
