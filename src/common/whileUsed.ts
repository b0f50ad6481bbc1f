/** Shares one service among its users: the first starts it, the last to leave stops it. Each is answered how to leave. */
export function whileUsed(start: () => () => void): () => () => void {
  let users = 0;
  let stop = () => {};
  return () => {
    if (users++ === 0) stop = start();
    return () => {
      if (--users === 0) stop();
    };
  };
}
