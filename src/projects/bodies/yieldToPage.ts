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
