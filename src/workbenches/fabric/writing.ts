import type { Canvas, FabricObject, IText } from 'fabric';

/**
 * Calls the listener when the writing of a text has ended. There the text may be removed; in the canvas's own event it
 * may not, since that goes on to use the text's canvas. Answers how to stop.
 */
export function onWritingEnd(canvas: Canvas, listener: (text: IText) => void): () => void {
  function follow(object: FabricObject) {
    const text = object as IText;
    if (text.isType('IText')) text.on('editing:exited', () => listener(text));
  }
  canvas.getObjects().forEach(follow);
  return canvas.on('object:added', ({ target }) => follow(target));
}
