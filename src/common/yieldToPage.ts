/** Lets the page draw and answer the user before work goes on. Unlike a timer, it isn't slowed down in a hidden page. */
export function yieldToPage(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Half a frame: the page needs the other half. */
const sliceMs = 8;

/** Maps a long list without holding up the page. */
export async function mapInSlices<Item, Result>(
  items: readonly Item[],
  map: (item: Item) => Result,
): Promise<Result[]> {
  const results: Result[] = [];
  let startedAt = performance.now();
  for (const item of items) {
    results.push(map(item));
    if (results.length % 50 > 0 || performance.now() - startedAt < sliceMs) continue;
    await yieldToPage();
    startedAt = performance.now();
  }
  return results;
}
