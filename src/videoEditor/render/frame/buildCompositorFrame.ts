/*
 * Walks a resolved render tree from its root and records in one shared FrameParts the layers,
 * scene effects and textures of a single frame. Painted textures are recorded as draw callbacks
 * with a content hash, not drawn on the spot. addNode picks a handler by node class and then
 * recurses into the children, and the order in which items are pushed is the stacking order,
 * bottom first. Apart from colour backgrounds, a node without a resolved state adds nothing of its
 * own.
 */
import { isCssGradient, paintCssGradient } from '../../gradients/paintGradient';
import type { CanvasSize } from '../../model/project';
import { fullOutputTransform } from '../compositor/placement';
import type { CompositorFrame, CompositorLayer, CompositorTexture } from '../compositor/records';
import { countRenderEvent } from '../renderPerf';
import {
  BlurBackgroundNode,
  ColorBackgroundNode,
  EffectLayerNode,
  GraphicNode,
  ImageNode,
  type RenderNode,
  type ResolvedPicture,
  StickerNode,
  TextNode,
  TransitionNode,
  VideoNode,
  type VisualParams,
} from '../tree/nodes';
import { drawTextNode } from '../tree/textNode';
import { findUncovered } from './dissolves';
import { FrameParts } from './FrameParts';
import { buildMaskStage } from './maskStage';
import { addVisualLayer, visiblePart } from './visualLayer';

/** Turns a resolved tree into what the compositor draws. A texture's id is its node's place in the tree, or its photo. */
export function buildCompositorFrame({
  node,
  renderer: { width, height },
}: {
  node: RenderNode;
  renderer: CanvasSize;
}): { frame: CompositorFrame; textures: CompositorTexture[] } {
  const parts = new FrameParts({ width, height });
  addNode(parts, 'root', node);
  const { items, textures } = parts;
  countRenderEvent({ name: 'frameItems', by: items.length });
  countRenderEvent({ name: 'frameTextures', by: textures.length });
  return { frame: { width, height, clear: { color: [0, 0, 0, 1] }, items }, textures };
}

/**
 * The root is visited without siblings, so a clip or blur background there finds no transition
 * beside it.
 */
function addNode(
  parts: FrameParts,
  path: string,
  node: RenderNode,
  siblings: readonly RenderNode[] = [],
): void {
  if (node instanceof ColorBackgroundNode) addColor(parts, `${path}:color`, { ...node.params, opacity: 1 });
  else if (node instanceof BlurBackgroundNode) addBlurBackground(parts, path, node, siblings);
  else if (node instanceof EffectLayerNode) addEffectLayer(parts, path, node);
  else if (node instanceof TransitionNode) addTransition(parts, path, node);
  else if (node instanceof TextNode) addText(parts, path, node);
  else if (node instanceof GraphicNode) addGraphic(parts, path, node);
  else if (node instanceof VideoNode || node instanceof ImageNode) addClip(parts, path, node, siblings);
  else if (node instanceof StickerNode) {
    if (node.resolved) addVisualLayer({ parts, path, params: node.params, visual: node.resolved });
  }
  // Children are added after their parent's own items and so lie above them. They get the whole
  // list because clips and blur backgrounds search it for transitions that involve them.
  for (const [index, child] of node.children.entries())
    addNode(parts, `${path}:${index}`, child, node.children);
}

function addClip(
  parts: FrameParts,
  path: string,
  node: VideoNode | ImageNode,
  siblings: readonly RenderNode[],
): void {
  const { params, resolved: visual } = node;
  if (!visual) return;
  // Beside a smaller partner the clip is drawn twice. With a share of 0.5 and a clip opacity of
  // 0.8, the multipliers are 0.5 and 0.5 / (1 - 0.4) = 0.83. The layers of 0.4 and 0.67 then
  // combine to 1 - 0.6 × 0.33 = 0.8 in the covered area, the clip's own opacity.
  const uncovered = findUncovered(node, siblings, parts.size);
  addVisualLayer({ parts, path, params, visual, opacityMultiplier: uncovered?.opacity });
  if (!uncovered) return;
  const { coveredArea: wipe, restoringOpacity: opacityMultiplier } = uncovered;
  addVisualLayer({ parts, path: `${path}:covered`, params, visual, opacityMultiplier, wipe });
}

function addColor(
  parts: FrameParts,
  id: string,
  { color, opacity }: { color: string; opacity: number },
): void {
  const { width, height } = parts.size;
  // The opacity goes to the layer and stays out of the hash, so a dip that fades keeps the same
  // texture content.
  const textureId = parts.addPainting({
    id,
    contentHash: `color:${color}`,
    draw(ctx) {
      // A canvas ignores a fillStyle it can't parse and keeps the former one, so gradients need
      // their own painter.
      if (isCssGradient(color)) {
        paintCssGradient({ ctx, width, height, css: color });
        return;
      }
      ctx.fillStyle = color;
      ctx.fillRect(0, 0, width, height);
    },
  });
  parts.addLayer({ textureId, opacity });
}

function addBlurBackground(
  parts: FrameParts,
  path: string,
  { params, resolved }: BlurBackgroundNode,
  siblings: readonly RenderNode[],
): void {
  if (!resolved) return;
  // Adds one blurred, output-filling copy of a picture. In `look`, the opacity is a multiplier,
  // while other fields replace those of the layer.
  const add = (
    id: string,
    shown: { params: VisualParams; visual: ResolvedPicture },
    look: Partial<CompositorLayer> = {},
  ) => {
    const part = visiblePart(shown.params, shown.visual);
    // The larger ratio makes the picture cover the output, and the overflow is cut off evenly. A
    // 1080×1920 picture in a 1920×1080 output gets max(1.78, 0.56) = 1.78, becomes about 1920×3413
    // and starts at y = -1167.
    const scale = Math.max(parts.size.width / part.width, parts.size.height / part.height);
    const textureId = parts.addPainting({
      id: `${path}:${id}`,
      contentHash: `blur:${part.contentHash}`,
      draw(ctx) {
        ctx.translate(
          (parts.size.width - part.width * scale) / 2,
          (parts.size.height - part.height * scale) / 2,
        );
        ctx.scale(scale, scale);
        part.draw(ctx);
      },
    });
    // Has to be passed after the spread of `look`, whose bare multiplier would otherwise replace
    // the product.
    const opacity = shown.visual.opacity * (look.opacity ?? 1);
    parts.addLayer({ textureId, effectPassGroups: [resolved.passes], ...look, opacity });
  };
  add('blur-background', { params: params.clip.params, visual: resolved.visual });
  // The other clip of a transition brings its own background, or that would change at once.
  for (const { params: transition, resolved: shown } of siblings.filter(
    other => other instanceof TransitionNode,
  )) {
    const below = transition[shown?.phase === 'outgoing' ? 'left' : 'right'];
    // The clip is recognised by the identity of its params object, so a copy with equal values
    // would not match.
    if (!shown?.overlay || below.params !== params.clip.params) continue;
    // Without element masks, only a wipe yields a mask here. In a dissolve it is null, and the
    // opacity multiplier alone blends the backgrounds.
    const { mask } = buildMaskStage({
      parts,
      path: `${path}:other`,
      masks: undefined,
      transform: fullOutputTransform(parts.size),
      wipe: shown.wipe,
    });
    add('other-background', shown.overlay, {
      opacity: shown.overlay.opacityMultiplier,
      mask,
    });
  }
}

function addEffectLayer(parts: FrameParts, path: string, { resolved }: EffectLayerNode): void {
  // A scene effect acts on what was pushed before it, so its place among the items matters.
  if (resolved?.kind === 'passes')
    parts.items.push({ type: 'sceneEffect', effect_pass_groups: [resolved.passes] });
  if (resolved?.kind !== 'overlay') return;
  const textureId = parts.addPainting({ id: `${path}:effect-overlay`, ...resolved });
  parts.addLayer({ textureId, opacity: resolved.opacity, blendMode: resolved.blendMode });
}

function addTransition(parts: FrameParts, path: string, { resolved }: TransitionNode): void {
  // The dip goes in first, so that the overlaid clip lies above the colour.
  if (resolved?.dip) addColor(parts, `${path}:dip`, resolved.dip);
  if (resolved?.overlay) addVisualLayer({ parts, path, ...resolved.overlay, wipe: resolved.wipe });
}

function addGraphic(parts: FrameParts, path: string, node: GraphicNode): void {
  if (!node.resolved) return;
  const source = node.getSource(node.resolved);
  // There is no timestamp, so textureSourceKey can tell this picture from another only by its
  // source object.
  const picture = { source, width: source.width, height: source.height };
  addVisualLayer({ parts, path, params: node.params, visual: { ...node.resolved, picture } });
}

function addText(parts: FrameParts, path: string, { params, resolved }: TextNode): void {
  if (!resolved) return;
  // The layer applies these two, so a text that only fades isn't drawn anew.
  const { opacity, effectPasses, ...drawn } = resolved;
  // The text is painted at its place on an output-sized texture, so the canvas centre is part of
  // the hash.
  const textureId = parts.addPainting({
    id: `${path}:text`,
    contentHash: `text:${JSON.stringify([params.canvasCenter, drawn])}`,
    draw(ctx) {
      ctx.filter = drawn.effectFilter ?? 'none';
      drawTextNode({ node: { params, resolved }, ctx });
    },
  });
  parts.addLayer({ textureId, opacity, blendMode: params.blendMode, effectPassGroups: effectPasses });
}
