import { isCaption } from '../../model/captions';
import type { TimelineElement } from '../../model/elements';
import type { ElementParams } from '../../model/params';
import type { CanvasSize } from '../../model/project';
import { mapTrackElements, type SceneTracks } from '../../model/tracks';
import { lineStep, listShownTexts, standClear } from '../../timeline/placement/standClear';
import { layOut, usualFontSize } from './captionElements';

const places = ['bottom', 'middle', 'top'] as const;

const chinese = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}，。、！？；：]/u;

/** Lines that were broken for the width, joined again: with a blank only between words that need one. */
const unwrap = (content: string) =>
  content.replace(/(\S)\n(?=(\S))/g, (_, before: string, after: string) =>
    chinese.test(before + after) ? before : `${before} `,
  );

const shrink = ({ width, height }: CanvasSize) => Math.min(1, width / height);

/** Undefined for a caption that lies elsewhere than where it was put, or where it stood clear of another text. */
function refit(params: ElementParams, from: CanvasSize, to: CanvasSize): ElementParams | undefined {
  const shown = String(params.content ?? '');
  const step = lineStep(params, from);
  const [nearest] = [unwrap(shown), shown]
    .flatMap(content =>
      places.map(verticalAlign => {
        const { 'transform.positionY': y, ...rest } = layOut({ ...params, content }, from, { verticalAlign });
        const isOwn = Object.entries(rest).every(([name, value]) => params[name] === value);
        const aside = isOwn ? Math.abs(Number(y) - Number(params['transform.positionY'])) : Number.NaN;
        return { content, verticalAlign, aside };
      }),
    )
    .filter(({ aside }) => aside % step === 0)
    .sort((a, b) => a.aside - b.aside);
  if (!nearest) return undefined;
  const size = Number(params.fontSize);
  const fontSize = size === usualFontSize(from) ? usualFontSize(to) : (size * shrink(to)) / shrink(from);
  const resized = { ...params, content: nearest.content, fontSize };
  return { ...resized, ...layOut(resized, to, nearest) };
}

/** Captions that lie where they were put are laid out anew for another canvas. What the user has moved or sized stays. */
export function refitCaptions(tracks: SceneTracks, from: CanvasSize, to: CanvasSize): SceneTracks {
  const refitted = new Map<TimelineElement, TimelineElement>();
  for (const caption of tracks.overlay.flatMap(track => track.elements)) {
    const params = isCaption(caption) && !caption.animations && refit(caption.params, from, to);
    if (params) refitted.set(caption, { ...caption, params });
  }
  const shown = listShownTexts(tracks);
  const settled = shown.filter(text => !refitted.has(text));
  const update = (element: TimelineElement): TimelineElement => {
    const caption = refitted.get(element);
    if (!caption) return element;
    const clear = standClear(caption, settled, to);
    if (shown.includes(element)) settled.push(clear);
    return clear;
  };
  // The lowest track first, as the captions came.
  const overlay = tracks.overlay.toReversed().map(track => mapTrackElements({ track, update }));
  return { ...tracks, overlay: overlay.toReversed() };
}
