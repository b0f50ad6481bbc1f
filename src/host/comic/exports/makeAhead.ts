/** How many pictures are converted at the same time. Each may take 50 MB meanwhile. */
export const atOnce = 4;

/** Answers in order what is made of the items, a few of which are worked on at once. */
export async function* makeAhead<Item, Made>(
  items: Iterable<Item>,
  make: (item: Item) => Promise<Made>,
): AsyncGenerator<Made> {
  const begun: Promise<Made>[] = [];
  for (const item of items) {
    const made = make(item);
    // The failure is heard in the item's turn, if that comes.
    made.catch(() => {});
    begun.push(made);
    const first = begun.length >= atOnce && begun.shift();
    if (first) yield await first;
  }
  for (const made of begun) yield await made;
}
