import type { EditorCore } from '../../core/EditorCore';
import { isCaption } from '../../model/captions';
import { type ElementDraft, elementEnd, type TextElement } from '../../model/elements';
import { TICKS_PER_SECOND } from '../../model/time';
import { listElements, type SceneTracks } from '../../model/tracks';
import { endOf, isAt, takeOf } from '../placement/holds';
import { areAtOnePlace, listShownTexts } from '../placement/standClear';
import { NEAR } from '../placement/wholeSounds';

/** A title can be read for so long, also over pictures that change faster. */
const SHORTEST_TITLE = 1.5 * TICKS_PER_SECOND;

/** Pieces of one take are one picture, also where pauses were cut out between them. */
const listPictures = ({ main }: SceneTracks) =>
  main.elements.filter((shot, index, shots) => {
    const last = shots[index - 1];
    return !last || takeOf(last) !== takeOf(shot);
  });

/**
 * Fits a new text at the playhead between the others of its kind: beside them it would stand at another height. It
 * begins with the end of one that is over in a moment, and ends with the beginning of the next, or with the film. A
 * title ends with its picture, too, so that the next one can have its own.
 */
export function fitAtPlayhead<Text extends ElementDraft<TextElement>>(editor: EditorCore, text: Text): Text {
  const { tracks } = editor.scenes.getActiveScene();
  const { canvasSize } = editor.project.getActive().settings;
  const own = { ...text, id: '' };
  const others = listShownTexts(tracks).filter(other =>
    isCaption(own) ? isCaption(other) : !isCaption(other) && areAtOnePlace(own, other, canvasSize),
  );
  const playhead = text.startTime;
  const endings = others.filter(other => isAt(other, playhead)).map(elementEnd);
  const startTime = Math.max(playhead, ...endings.filter(end => end - playhead < NEAR));
  // What is being written must be in sight.
  if (startTime > playhead) editor.playback.seek({ time: startTime });

  const media = listElements(tracks).flatMap(({ element }) => (element.type === 'text' ? [] : element));
  const nextPictures = listPictures(tracks).filter(
    picture => !isCaption(own) && picture.startTime - startTime >= SHORTEST_TITLE,
  );
  // It reaches beyond these only if too little of it would be left to read.
  const lengths = [...[...others, ...nextPictures].map(next => next.startTime), endOf(media)]
    .map(end => end - startTime)
    .filter(length => length >= TICKS_PER_SECOND / 2);
  return { ...text, startTime, duration: Math.min(text.duration, ...lengths) };
}
