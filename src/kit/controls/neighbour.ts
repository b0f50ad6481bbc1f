/** Where the arrow keys, Home and End lead from one item of a row to another; both ends are joined. */
export function neighbourByKey<Item>(items: readonly Item[], current: Item, key: string): Item | undefined {
  const index = items.indexOf(current);
  switch (key) {
    case 'ArrowRight':
      return items[(index + 1) % items.length];
    case 'ArrowLeft':
      return items.at(Math.max(index, 0) - 1);
    case 'Home':
      return items[0];
    case 'End':
      return items.at(-1);
    default:
      return undefined;
  }
}
