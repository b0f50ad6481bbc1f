import { isCaption } from '../../model/captions';
import type { TimelineElement } from '../../model/elements';
import type { ElementParams } from '../../model/params';
import type { CanvasSize } from '../../model/project';
import { mapTrackElements, type SceneTracks } from '../../model/tracks';
import { layOut, usualFontSize } from './captionElements';

const places = ['bottom', 'middle', 'top'] as const;

const chinese = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}，。、！？；：]/u;

/** Lines that were broken for the width, joined again: with a blank only between words that need one. */
const unwrap = (content: string) =>
  content.replace(/(\S)\n(?=(\S))/g, (_, before: string, after: string) =>
    chinese.test(before + after) ? before : `${before} `,
  );

const shrink = ({ width, height }: CanvasSize) => Math.min(1, width / height);

function refit(params: ElementParams, from: CanvasSize, to: CanvasSize): ElementParams {
  const shown = String(params.content ?? '');
  for (const content of new Set([unwrap(shown), shown]))
    for (const verticalAlign of places) {
      const before = layOut({ ...params, content }, from, { verticalAlign });
      if (Object.entries(before).some(([name, value]) => params[name] !== value)) continue;
      const size = Number(params.fontSize);
      const fontSize = size === usualFontSize(from) ? usualFontSize(to) : (size * shrink(to)) / shrink(from);
      const resized = { ...params, content, fontSize };
      return { ...resized, ...layOut(resized, to, { verticalAlign }) };
    }
  return params;
}

/** Captions that lie where they were put are laid out anew for another canvas. What the user has moved or sized stays. */
export function refitCaptions(tracks: SceneTracks, from: CanvasSize, to: CanvasSize): SceneTracks {
  const update = (element: TimelineElement): TimelineElement => {
    if (!isCaption(element) || element.animations) return element;
    const params = refit(element.params, from, to);
    return params === element.params ? element : { ...element, params };
  };
  return { ...tracks, overlay: tracks.overlay.map(track => mapTrackElements({ track, update })) };
}
