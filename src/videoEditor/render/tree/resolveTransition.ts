/*
 * Works out what a transition between two neighbouring clips adds to the frame at one time. The
 * track itself shows one clip on each side of the seam; this supplies the other one as an overlay,
 * or a colour for a dip. Overlay frames of videos come from decoders of their own, which are
 * warmed up ahead of the transition and released outside its window.
 */
import { clamp } from '../../model/numbers';
import type { CanvasSize } from '../../model/project';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import { transitionRegistry, type WipeDirection } from '../../timeline/transitions/transitionRegistry';
import { transitionTextureKey } from './decoderKeys';
import type { ResolvedTransition, TransitionNode, Wipe } from './nodes';
import { inBackground, type Pictures, sourceTimeAt } from './pictures';
import { type RenderContext, resolvePicture } from './resolveVisual';

export const TRANSITION_PREWARM_LEAD: MediaTime = 2 * TICKS_PER_SECOND;

type Transition = TransitionNode['params'];

/** Where the next clip shows. */
function wipeRect(direction: WipeDirection, progress: number, { width, height }: CanvasSize): Wipe['rect'] {
  // The direction is the way the edge travels. On a width of 1000 at progress 0.25, "right"
  // uncovers 0 to 250 and "left" uncovers 750 to 1000.
  switch (direction) {
    case 'right':
      return { x: 0, y: 0, width: width * progress, height };
    case 'left':
      return { x: width * (1 - progress), y: 0, width: width * progress, height };
    case 'down':
      return { x: 0, y: 0, width, height: height * progress };
    case 'up':
      return { x: 0, y: height * (1 - progress), width, height: height * progress };
  }
}

/** Before the seam, the next clip as it is before its in-point. From the seam on, the last one past its out-point. */
function fetchOverlay(transition: Transition, time: MediaTime, pictures: Pictures) {
  const side = time < transition.seamTime ? 'right' : 'left';
  const clip = transition[side];
  if (clip.kind === 'image') return pictures.image(clip.params);
  const { mediaId, file } = clip.params;
  // A key of its own keeps this second position in the film from moving the decoder that the clip
  // itself uses.
  return pictures.frame({
    key: transitionTextureKey({ mediaId, transitionId: transition.id, side }),
    file,
    sourceTime: clamp(sourceTimeAt(clip.params, time), 0, clip.sourceDuration ?? Number.POSITIVE_INFINITY),
  });
}

function releaseDecoders(transition: Transition, pictures: Pictures): void {
  for (const side of ['left', 'right'] as const) {
    const clip = transition[side];
    if (clip.kind !== 'video') continue;
    pictures.release(
      transitionTextureKey({ mediaId: clip.params.mediaId, transitionId: transition.id, side }),
    );
  }
}

export async function resolveTransition(
  transition: Transition,
  { renderer, time, pictures }: RenderContext,
): Promise<ResolvedTransition | null> {
  const { type, seamTime, duration, left, right } = transition;
  const definition = transitionRegistry.get(type);
  const start = seamTime - duration / 2;
  // With the seam at 10 s and a duration of 1 s, the transition runs from 9.5 s up to but not
  // including 10.5 s, and warming up starts at 7.5 s. Release is called on each frame outside
  // that, whether or not a decoder was opened.
  if (time < start - TRANSITION_PREWARM_LEAD || time >= start + duration) {
    releaseDecoders(transition, pictures);
    return null;
  }
  if (definition.kind !== 'dip')
    for (const first of [start, seamTime])
      if (time < first) inBackground(fetchOverlay(transition, first, pictures));
  if (time < start) return null;

  const progress = (time - start) / duration;
  const phase = time < seamTime ? 'outgoing' : 'incoming';
  if (definition.kind === 'dip') {
    // Rises from 0 to 1 at the seam and falls again: progress 0.75 gives 0.5. The colour covers
    // everything just when the track changes clips.
    const dip = { color: definition.color, opacity: 1 - Math.abs(2 * progress - 1) };
    return { phase, progress, overlay: null, dip, wipe: null };
  }

  // The overlay stands still at the edge of its own keyframes.
  const { params } = phase === 'outgoing' ? right : left;
  // Times count in ticks, so the last moment of a clip is its duration less one.
  const localTime = phase === 'outgoing' ? 0 : Math.max(0, params.duration - 1);
  const visual = resolvePicture({
    look: params,
    localTime,
    renderer,
    picture: await fetchOverlay(transition, time, pictures),
  });
  if (!visual) return null;

  const isWipe = definition.kind === 'wipe';
  // A fade reaches one half at the seam, where the clips swap roles, so the mix doesn't jump. A
  // wipe keeps full opacity and is cut by its rectangle, which marks the next clip; from the seam
  // on the overlay is the last clip and takes the outside.
  const opacityMultiplier = isWipe ? 1 : Math.min(progress, 1 - progress);
  const wipe = isWipe
    ? { rect: wipeRect(definition.direction, progress, renderer), inverted: phase === 'incoming' }
    : null;
  return { phase, progress, overlay: { params, visual, opacityMultiplier }, dip: null, wipe };
}
