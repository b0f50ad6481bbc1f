import { BLEND_MODES } from '../../../model/params';
import type { CanvasSize } from '../../../model/project';
import { featherPasses, planBlur, readBlurPass, type ShaderPass, toShaderPasses } from '../passes';
import { fullOutputTransform } from '../placement';
import type { CompositorFrame, CompositorLayer, CompositorSceneEffect, TextureSource } from '../records';
import { createGlDevice, type GlTarget, type GlTexture } from './device';
import { BLUR_FRAGMENT_SHADER, LAYER_FRAGMENT_SHADER } from './shaders';

type TargetPair = [GlTarget, GlTarget];

const WORKING_SIGMA = 4;

/** An upright layer ends on whole pixels, as on a 2D canvas. Only a turned one gets a smoothed edge. */
const HARD_EDGE = 1e6;

/** The textures, programs and buffers of one life of a context, and what is drawn with them. */
export function createGlPainter(gl: WebGL2RenderingContext) {
  const device = createGlDevice(gl);
  const runLayer = device.createProgram(LAYER_FRAGMENT_SHADER, { blends: true });
  const runBlur = device.createProgram(BLUR_FRAGMENT_SHADER, { blends: false });
  const scene = device.createTarget();
  const backdrop = device.createTarget();
  const pictureTargets: TargetPair = [device.createTarget(), device.createTarget()];
  const maskTargets: TargetPair = [device.createTarget(), device.createTarget()];
  const textures = new Map<string, GlTexture>();

  function texture(id: string): GlTexture {
    const found = textures.get(id);
    if (!found) throw new Error(`缺少纹理 ${id}`);
    return found;
  }

  function blur(
    source: GlTexture,
    size: CanvasSize,
    passes: ShaderPass[],
    [front, back]: TargetPair,
  ): GlTexture {
    if (passes.length === 0) return source;
    const working = planBlur({ passes, size, workingSigma: WORKING_SIGMA });
    runBlur({
      target: device.open(front, working),
      textures: { u_source: device.filteredFor(source, working) },
      uniforms: { u_sigma: 0, u_step: 1 },
    });
    for (const { sigma, step, x, y } of passes.map(readBlurPass)) {
      const scale = Math.hypot((x * working.width) / size.width, (y * working.height) / size.height);
      runBlur({
        target: device.open(back, working),
        textures: { u_source: device.filteredFor(front, working) },
        uniforms: { u_sigma: sigma * scale, u_step: Math.max(1, step * scale), u_direction: [x, y] },
      });
      [front, back] = [back, front];
    }
    return front;
  }

  function place(
    picture: GlTexture,
    {
      transform,
      opacity,
      blendMode,
      mask,
    }: Pick<CompositorLayer, 'transform' | 'opacity' | 'blendMode' | 'mask'>,
  ): void {
    const { centerX, centerY, width, height, rotationDegrees, flipX, flipY } = transform;
    const shape = mask && blur(texture(mask.textureId), scene, featherPasses(mask), maskTargets);
    const readsBackdrop = blendMode !== 'normal';
    if (readsBackdrop) device.copy(scene, backdrop);
    const angle = (rotationDegrees * Math.PI) / 180;
    runLayer({
      target: scene,
      // A sampler that isn't needed must still point at something other than the target.
      textures: {
        u_source: device.filteredFor(picture, transform),
        u_mask: shape ? device.filteredFor(shape, scene) : picture,
        u_backdrop: readsBackdrop ? backdrop : picture,
      },
      uniforms: {
        u_center: [centerX, centerY],
        u_extent: [flipX ? -width : width, flipY ? -height : height],
        u_turn: [Math.cos(angle), Math.sin(angle)],
        u_edgeSharpness: rotationDegrees % 90 === 0 ? HARD_EDGE : 1,
        u_opacity: Math.min(1, opacity),
        u_maskLine: !mask ? [1, 0] : mask.inverted ? [1, -1] : [0, 1],
        u_mode: BLEND_MODES.indexOf(blendMode),
      },
    });
  }

  return {
    upload(id: string, source: TextureSource): void {
      if (!textures.has(id)) textures.set(id, device.createTexture());
      device.upload(texture(id), source);
    },

    release(id: string): void {
      gl.deleteTexture(textures.get(id)?.handle ?? null);
      textures.delete(id);
    },

    begin(frame: CompositorFrame): void {
      const [red, green, blue] = frame.clear.color;
      device.open(scene, frame);
      gl.clearColor(red, green, blue, 1);
      gl.clear(gl.COLOR_BUFFER_BIT);
    },

    drawLayer(layer: CompositorLayer): void {
      const passes = toShaderPasses(layer.effectPassGroups.flat());
      place(blur(texture(layer.textureId), layer.transform, passes, pictureTargets), layer);
    },

    applySceneEffect({ effect_pass_groups: groups }: CompositorSceneEffect): void {
      const picture = blur(scene, scene, toShaderPasses(groups.flat()), pictureTargets);
      if (picture === scene) return;
      place(picture, { transform: fullOutputTransform(scene), opacity: 1, blendMode: 'normal', mask: null });
    },

    show: () => device.copy(scene, null),
  };
}
