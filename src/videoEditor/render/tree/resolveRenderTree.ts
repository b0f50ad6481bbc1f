/*
 * Works out what each node of a render tree shows at one time and stores it in the node's
 * `resolved`. A call makes one picture fetcher for the frame and walks the tree from the top,
 * resolving a node before its children and siblings side by side. Each kind of node has its own
 * resolver, which first checks that the node shows at that time and returns null if not. Still
 * images also use the result of the previous frame, so `resolved` is input as well as output.
 */
import { buildEvenBlurPasses } from '../../effects/blur';
import { getEffectDefinition } from '../../effects/effectRegistry';
import { GRAPHIC_SOURCE_SIZE } from '../../graphics/graphicRegistry';
import { resolveGraphicParams } from '../../graphics/resolveGraphicParams';
import { videoFrameCache } from '../../media/video/videoFrameCache';
import type { CanvasSize } from '../../model/project';
import { type MediaTime, TICKS_PER_SECOND } from '../../model/time';
import type { LoadedPicture } from '../imageSource';
import {
  BlurBackgroundNode,
  EffectLayerNode,
  GraphicNode,
  ImageNode,
  type RenderNode,
  RootNode,
  StickerNode,
  TextNode,
  TransitionNode,
  VideoNode,
} from './nodes';
import { createPictures, type FrameSource, inBackground } from './pictures';
import { resolveTransition } from './resolveTransition';
import { isShown, type RenderContext, resolvePicture, resolveVisual } from './resolveVisual';
import { resolveText } from './textNode';

/** How long before it shows an image is loaded. */
const IMAGE_LEAD: MediaTime = TICKS_PER_SECOND / 2;

/** Fills `resolved` of every node for that time. No two calls may work on one tree at once. */
export function resolveRenderTree({
  node,
  renderer,
  time,
  frames = videoFrameCache,
}: {
  node: RenderNode;
  renderer: CanvasSize;
  time: MediaTime;
  frames?: FrameSource;
}): Promise<void> {
  // Only a root node can say that this is a preview. A tree resolved from any other node follows
  // the rules of an export, where a picture that fails to load rejects the call.
  const isPreview = node instanceof RootNode && node.params.isPreview === true;
  // The fetcher lives for this one call, so requests are shared within a frame and not between
  // frames.
  return resolveBranch(node, { renderer, time, pictures: createPictures({ frames, isPreview }) });
}

async function resolveBranch(node: RenderNode, context: RenderContext): Promise<void> {
  // The old value stays in place until the new one is ready, which lets resolveStill read the
  // picture of the frame before.
  node.resolved = await resolveNode(node, context);
  if (node.children.length === 0) return;
  // A failure waits for the others, or they would write into the tree while its next frame is resolved.
  const results = await Promise.allSettled(node.children.map(child => resolveBranch(child, context)));
  // When several children fail, the first in drawing order is thrown, not the first in time.
  for (const result of results) if (result.status === 'rejected') throw result.reason;
}

function resolveNode(node: RenderNode, context: RenderContext): unknown {
  if (node instanceof VideoNode) return resolveVideo(node, context);
  if (node instanceof ImageNode)
    return resolveStill(node, context, () => context.pictures.image(node.params));
  if (node instanceof StickerNode)
    return resolveStill(node, context, () => context.pictures.sticker(node.params));
  if (node instanceof GraphicNode) return resolveGraphic(node, context);
  if (node instanceof TextNode) return resolveText(node, context);
  if (node instanceof BlurBackgroundNode) return resolveBlurBackground(node, context);
  if (node instanceof EffectLayerNode) return resolveEffectLayer(node, context);
  if (node instanceof TransitionNode) return resolveTransition(node.params, context);
  // The root and a plain colour background have nothing that depends on time; their params say it
  // all.
  return null;
}

async function resolveVideo(
  { params }: VideoNode,
  { renderer, time, pictures }: RenderContext,
): Promise<VideoNode['resolved']> {
  // Checked before the fetch, so a clip outside its span asks nothing of its decoder.
  if (!isShown(params, time)) return null;
  const picture = await pictures.video(params, time);
  return resolvePicture({ look: params, localTime: time - params.timeOffset, renderer, picture });
}

/**
 * Serves images and stickers, which differ in how they load and in what they keep. Only an image
 * has a url in its params, so only an image takes over its last picture; a sticker calls load on
 * every shown frame. Once the time leaves the span, null replaces the result and the node lets go
 * of the picture.
 */
async function resolveStill(
  { params, resolved }: ImageNode | StickerNode,
  { renderer, time }: RenderContext,
  load: () => Promise<LoadedPicture | null>,
): Promise<ImageNode['resolved']> {
  if (!isShown(params, time)) {
    // An image that starts at 3 s is asked for from 2.5 s on. The result isn't kept on the node,
    // and a failure is swallowed here, to come up again when the image has to show.
    if (time < params.timeOffset && time >= params.timeOffset - IMAGE_LEAD) inBackground(load());
    return null;
  }
  // An image keeps its picture while it shows: more of them may show at once than the cache holds.
  const picture = ('url' in params && resolved?.picture) || (await load());
  return resolvePicture({ look: params, localTime: time - params.timeOffset, renderer, picture });
}

function resolveGraphic({ params }: GraphicNode, { renderer, time }: RenderContext): GraphicNode['resolved'] {
  if (!isShown(params, time)) return null;
  const localTime = time - params.timeOffset;
  // The size is fixed because getSource draws each shape on a square canvas of this side. It uses
  // the resolvedParams below, so the drawing itself waits until the frame is painted.
  const source = { width: GRAPHIC_SOURCE_SIZE, height: GRAPHIC_SOURCE_SIZE };
  return {
    ...resolveVisual({ look: params, localTime, renderer, source }),
    resolvedParams: resolveGraphicParams({ element: params, localTime }),
  };
}

async function resolveBlurBackground(
  { params }: BlurBackgroundNode,
  { renderer, time, pictures }: RenderContext,
): Promise<BlurBackgroundNode['resolved']> {
  const { clip, blurIntensity: intensity } = params;
  if (!isShown(clip.params, time)) return null;
  // For a video, this is the same key and time that the clip's own node asks for, so both share
  // one request and one decoded frame.
  const picture = await (clip.kind === 'video'
    ? pictures.video(clip.params, time)
    : pictures.image(clip.params));
  const localTime = time - clip.params.timeOffset;
  const visual = resolvePicture({ look: clip.params, localTime, renderer, picture });
  const passes = buildEvenBlurPasses({ intensity, width: renderer.width, height: renderer.height });
  // Without a visual there is nothing to blur, so the node shows nothing rather than passes alone.
  return visual && { visual, passes };
}

function resolveEffectLayer(
  { params }: EffectLayerNode,
  { renderer, time }: RenderContext,
): EffectLayerNode['resolved'] {
  const { effectType, effectParams, timeOffset } = params;
  // Outside its span this is false and the effect isn't looked up; the next line treats that like
  // a missing definition.
  const definition = isShown(params, time) && getEffectDefinition({ effectType });
  if (!definition) return null;
  const { width, height } = renderer;
  const context = { definition, effectParams, width, height, localTime: time - timeOffset };
  switch (definition.renderer.kind) {
    case 'overlay': {
      const overlay = definition.renderer.buildOverlay(context);
      return overlay && { kind: 'overlay', ...overlay };
    }
    case 'passes': {
      const passes = definition.renderer.buildPasses(context);
      // An effect that yields no passes at this time counts as not showing, so whoever reads the
      // result never meets an empty list.
      return passes.length > 0 ? { kind: 'passes', passes } : null;
    }
    // A filter effect has no form as a layer of its own, so such a node resolves to nothing.
    case 'filter':
      return null;
  }
}
