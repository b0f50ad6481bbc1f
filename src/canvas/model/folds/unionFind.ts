/** Sets that grow together. `find` names the set that an item is in by one of its items. */
export function createUnionFind() {
  const parents = new Map<string, string>();
  function find(item: string): string {
    let root = item;
    for (let parent = parents.get(root); parent !== undefined; parent = parents.get(root)) root = parent;
    for (let step = item; step !== root; ) {
      const next = parents.get(step) as string;
      parents.set(step, root);
      step = next;
    }
    return root;
  }
  return {
    find,
    union(a: string, b: string) {
      const [rootA, rootB] = [find(a), find(b)];
      if (rootA !== rootB) parents.set(rootA, rootB);
    },
  };
}
