import type { Canvas, FabricObject, IText } from 'fabric';

/**
 * Tells when a text is no longer written. It may be removed then: the canvas's own event would go on to a canvas that the
 * text has left. Answers how to stop.
 */
export function onWritingEnd(canvas: Canvas, listener: (text: IText) => void): () => void {
  function follow(object: FabricObject) {
    const text = object as IText;
    if (text.isType('IText')) text.on('editing:exited', () => listener(text));
  }
  canvas.getObjects().forEach(follow);
  return canvas.on('object:added', ({ target }) => follow(target));
}
