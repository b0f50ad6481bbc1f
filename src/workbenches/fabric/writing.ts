import type { Canvas, IText } from 'fabric';

/**
 * Tells when a text is no longer written. It may be removed then: the canvas's own event would go on to a canvas that the
 * text has left. Answers how to stop.
 */
export const onWritingEnd = (canvas: Canvas, listener: (text: IText) => void) =>
  canvas.on('object:added', ({ target }) => {
    const text = target as IText;
    if (text.isType('IText')) text.on('editing:exited', () => listener(text));
  });
