// A decoder stands at one time of its film. Whatever shows a film at two times at once needs two of them.
import { elementEnd, type VideoElement } from '../../model/elements';

type Use = Pick<VideoElement, 'mediaId' | 'startTime' | 'duration'>;

/** Gives each element the first decoder of its film that is free during all of its span. */
export function createDecoderKeys(): (element: Use) => string {
  const decodersByMedia = new Map<string, Use[][]>();
  return element => {
    const { mediaId } = element;
    const decoders = decodersByMedia.get(mediaId) ?? [];
    const overlaps = (other: Use) =>
      other.startTime < elementEnd(element) && element.startTime < elementEnd(other);
    const uses = decoders.find(taken => !taken.some(overlaps)) ?? [];
    if (uses.push(element) === 1) decoders.push(uses);
    decodersByMedia.set(mediaId, decoders);
    const index = decoders.indexOf(uses);
    return index === 0 ? mediaId : `${mediaId}#use:${index}`;
  };
}

export function transitionTextureKey({
  mediaId,
  transitionId,
  side,
}: {
  mediaId: string;
  transitionId: string;
  side: 'left' | 'right';
}): string {
  return `${mediaId}#transition-overlay:${transitionId}:${side}`;
}
