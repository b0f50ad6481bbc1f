/**
 * A frame takes every pointer that comes over it, and with that the end of a drag which began in the studio. While a
 * button is held there it lets them pass. Answers how to stop.
 */
export function letDragsPass({ style }: HTMLElement): () => void {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const setTaking = (isTaking: boolean) => {
    style.pointerEvents = isTaking ? '' : 'none';
  };
  window.addEventListener('pointerdown', () => setTaking(false), options);
  for (const end of ['pointerup', 'pointercancel', 'blur', 'dragend'])
    window.addEventListener(end, () => setTaking(true), options);
  return () => listening.abort();
}
