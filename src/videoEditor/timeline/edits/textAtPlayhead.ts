import type { EditorCore } from '../../core/EditorCore';
import { isCaption } from '../../model/captions';
import { type ElementDraft, elementEnd, type TextElement } from '../../model/elements';
import { TICKS_PER_SECOND } from '../../model/time';
import { listElements } from '../../model/tracks';
import { endOf, isAt } from '../placement/holds';
import { areAtOnePlace, listShownTexts } from '../placement/standClear';
import { NEAR } from '../placement/wholeSounds';

/**
 * Fits a new text at the playhead between the others of its kind: beside them it would stand at another height. It
 * begins with the end of one that is over in a moment, and ends with the beginning of the next, or with the film.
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
  // It reaches beyond these only if too little of it would be left to read.
  const lengths = [...others.map(other => other.startTime), endOf(media)]
    .map(end => end - startTime)
    .filter(length => length >= TICKS_PER_SECOND / 2);
  return { ...text, startTime, duration: Math.min(text.duration, ...lengths) };
}
