/*
 * Turns the timeline's tracks into a flat tree of drawable nodes under one root, in drawing order.
 * The videos and images that have usable media are gathered first, into a map by element id.
 * Background, element and transition nodes then all read that map, so they agree on params and
 * decoder for a clip. A clip missing from it is left out of all three. Nothing is loaded or
 * decoded here; the nodes only carry what a later resolve for a given time needs.
 */
import {
  type CroppableElement,
  type HideableElement,
  isCroppableElement,
  isHideableElement,
  sortElements,
  type VisualElement,
} from '../../model/elements';
import type { MediaAsset } from '../../model/media';
import { resolveBlendMode } from '../../model/params';
import type { CanvasSize, ProjectBackground } from '../../model/project';
import type { MediaTime } from '../../model/time';
import type { SceneTracks, TimelineTrack } from '../../model/tracks';
import { listPlayedTransitions } from '../../timeline/transitions/trackTransitions';
import { transitionRegistry } from '../../timeline/transitions/transitionRegistry';
import { DEFAULT_BLUR_INTENSITY } from '../background';
import { resolveOpacity, resolveTransform } from '../elementLook';
import { createDecoderKeys } from './decoderKeys';
import {
  BlurBackgroundNode,
  ColorBackgroundNode,
  EffectLayerNode,
  GraphicNode,
  ImageNode,
  type LookParams,
  type RenderNode,
  RootNode,
  StickerNode,
  TextNode,
  TransitionNode,
  type TransitionSide,
  VideoNode,
  type VisualParams,
} from './nodes';

export const PREVIEW_IMAGE_MAX_SIZE = 2048;

export interface RenderTreeInput {
  canvasSize: CanvasSize;
  tracks: SceneTracks;
  mediaAssets: readonly MediaAsset[];
  duration: MediaTime;
  background: ProjectBackground;
  /** Large images are shown smaller, and one that fails to load is left out instead of failing the frame. */
  isPreview?: boolean;
  /** Elements that are found here keep their nodes, with the pictures that those hold. */
  knownNodes?: KnownNodes;
}

/** Nodes by element, good while the assets and the canvas size stay, and for trees that never render at once. */
export type KnownNodes = WeakMap<HideableElement, RenderNode>;

/** The videos and images that can be drawn, by element id. */
type Clips = Map<string, TransitionSide>;

/** Makes a node of each background, element and transition that can be drawn, the bottom one first. */
export function buildRenderTree(input: RenderTreeInput): RootNode {
  const { canvasSize, tracks, duration, background, isPreview, knownNodes } = input;
  // Overlay tracks are listed from the top down with the main track last, so reversing puts the
  // bottom first: overlays A, B and main M come out as M, B, A. Hidden tracks drop out before
  // clips are gathered, so their videos take no decoder.
  const shownTracks = [...tracks.overlay, tracks.main].filter(track => !track.hidden).reverse();
  const clips = findClips(shownTracks, input);
  function nodeOf(element: HideableElement): RenderNode | null {
    // The lookup goes by object identity, so an edited element must be a new object to get a new
    // node. A known image node also keeps the maxSourceSize it was made with, so trees with a
    // different isPreview can't share the map. An element without a node isn't stored and gets
    // another chance at the next build.
    const node = knownNodes?.get(element) ?? elementNode(element, clips, canvasSize);
    // Which decoder a film takes depends on the other clips.
    if (node && element.type !== 'video') knownNodes?.set(element, node);
    return node;
  }
  // The order of this list is the drawing order. A track's transitions follow its elements so that
  // they lie above them, but still below the tracks higher up.
  const nodes = [
    ...backgroundNodes(background, tracks.main, clips),
    ...shownTracks.flatMap(track => [
      ...shownElements(track).flatMap(element => nodeOf(element) ?? []),
      ...transitionNodes(track, clips),
    ]),
  ];
  const root = new RootNode({ duration, isPreview });
  for (const node of nodes) root.add(node);
  return root;
}

function shownElements(track: TimelineTrack): HideableElement[] {
  return sortElements(track.elements.filter(isHideableElement).filter(element => !element.hidden));
}

/**
 * These are the values set on the element itself; animations travel beside them and are applied
 * when a time is resolved.
 */
function lookOf({ params, animations, effects = [] }: VisualElement): LookParams {
  return {
    params,
    animations,
    effects,
    transform: resolveTransform({ params }),
    opacity: resolveOpacity({ params }),
    blendMode: resolveBlendMode({ params }),
  };
}

function visualParamsOf(element: VisualElement): VisualParams {
  return { ...lookOf(element), timeOffset: element.startTime, duration: element.duration };
}

function findClips(tracks: TimelineTrack[], { mediaAssets, isPreview }: RenderTreeInput): Clips {
  const assets = new Map(mediaAssets.map(asset => [asset.id, asset]));
  // The key giver remembers which spans it has handed out, so it must be new for each build and
  // shared by all tracks of that build. With one film at 0–10, 5–15 and 10–20, the clips get the
  // plain media id, the id with "#use:1", and the plain id again, because spans that only touch
  // don't overlap.
  const decoderKeyOf = createDecoderKeys();
  const maxSourceSize = isPreview ? PREVIEW_IMAGE_MAX_SIZE : undefined;

  function clipOf(element: CroppableElement, { url, file }: MediaAsset): TransitionSide {
    const params = { ...visualParamsOf(element), masks: element.masks, crop: element.crop };
    if (element.type === 'image') return { kind: 'image', params: { ...params, url, maxSourceSize } };
    const { mediaId, trimStart, retime, sourceDuration } = element;
    const decoderKey = decoderKeyOf(element);
    return {
      kind: 'video',
      sourceDuration,
      params: { ...params, mediaId, decoderKey, file, trimStart, retime },
    };
  }

  const clips: Clips = new Map();
  for (const element of tracks.flatMap(shownElements).filter(isCroppableElement)) {
    const asset = assets.get(element.mediaId);
    // An asset of another type, or one whose file or url isn't there yet, gives no clip, and
    // whatever needs the clip is skipped without an error.
    if (asset?.type === element.type && asset.file && asset.url)
      clips.set(element.id, clipOf(element, asset));
  }
  return clips;
}

/**
 * The main track arrives here even when it is hidden, but its elements then have no clips and so
 * no blurred background. Each blur node holds the same clip object from which the video node takes
 * its params, and with it the same decoder key.
 */
function backgroundNodes(background: ProjectBackground, main: TimelineTrack, clips: Clips): RenderNode[] {
  if (background.type === 'color') {
    return background.color === 'transparent' ? [] : [new ColorBackgroundNode({ color: background.color })];
  }
  const blurIntensity = background.blurIntensity ?? DEFAULT_BLUR_INTENSITY;
  return shownElements(main)
    .flatMap(({ id }) => clips.get(id) ?? [])
    .map(clip => new BlurBackgroundNode({ clip, blurIntensity }));
}

function elementNode(
  element: HideableElement,
  clips: Clips,
  { width, height }: CanvasSize,
): RenderNode | null {
  switch (element.type) {
    case 'video':
    case 'image': {
      // Null here means that the media can't be drawn, and the caller leaves the element out of
      // the tree.
      const clip = clips.get(element.id);
      if (!clip) return null;
      return clip.kind === 'video' ? new VideoNode(clip.params) : new ImageNode(clip.params);
    }
    case 'text':
      // The look is spread after the element so that its defaults win, such as an empty list for
      // missing effects. The centre is fixed at build time, 960 and 540 on a canvas of 1920 by
      // 1080, so another canvas size needs a new node.
      return new TextNode({
        ...element,
        ...lookOf(element),
        canvasCenter: { x: width / 2, y: height / 2 },
        canvasHeight: height,
        textBaseline: 'middle',
      });
    case 'sticker': {
      const { stickerId, intrinsicWidth, intrinsicHeight } = element;
      return new StickerNode({ ...visualParamsOf(element), stickerId, intrinsicWidth, intrinsicHeight });
    }
    case 'graphic':
      return new GraphicNode({
        ...visualParamsOf(element),
        definitionId: element.definitionId,
        masks: element.masks,
      });
    case 'effect': {
      const { effectType, params, startTime, duration } = element;
      return new EffectLayerNode({ effectType, effectParams: params, timeOffset: startTime, duration });
    }
  }
}

function transitionNodes(track: TimelineTrack, clips: Clips): TransitionNode[] {
  return listPlayedTransitions(track).flatMap(transition => {
    const { id, type, duration } = transition;
    const left = clips.get(transition.leftElementId);
    const right = clips.get(transition.rightElementId);
    // A transition needs both of its clips and a registered type. Resolving relies on this check,
    // as it reads the definition without testing that it exists.
    if (!left || !right || !transitionRegistry.has(type)) return [];
    // The seam is the start of the right clip on the timeline.
    return new TransitionNode({ id, type, duration, seamTime: right.params.timeOffset, left, right });
  });
}
