import { beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import {
  channel,
  effectClip,
  graphicClip,
  imageClip,
  seconds,
  stickerClip,
  textClip,
  track,
} from '../../../tests/builders/cut';
import {
  drawing,
  FRAME,
  type GivenPicture,
  imageAsset,
  openRenderer,
  type Paint,
  pixelsOf,
} from '../../../tests/builders/renderedFrames';
import { DEFAULT_MASK_PARAMS } from '../masks/maskParams';
import type { ImageElement, TimelineElement } from '../model/elements';
import type { ElementMask } from '../model/masks';
import type { MediaAsset } from '../model/media';
import { BLEND_MODES } from '../model/params';
import { connectRenderNeighbours } from './neighbours';

// Every expected picture is drawn here with plain 2D calls, and none of the renderer's own helpers.

const { width: W, height: H } = FRAME;
type Ctx = Parameters<Paint>[0];

function fill(ctx: Ctx, style: string | CanvasGradient, ...rect: [number, number, number, number] | []) {
  ctx.fillStyle = style;
  const [x = 0, y = 0, width = W, height = H] = rect;
  ctx.fillRect(x, y, width, height);
}

function gradient(ctx: Ctx, line: [number, number, number, number], colors: string[]) {
  const ramp = ctx.createLinearGradient(...line);
  for (const [index, color] of colors.entries()) ramp.addColorStop(index / (colors.length - 1), color);
  return ramp;
}

/** Like none of its turned or mirrored selves. */
const paintFlag: Paint = ctx => {
  fill(ctx, '#e03020');
  fill(ctx, '#20c040', 48, 0, 80, 24);
  fill(ctx, '#3050f0', 0, 48, 80, 24);
};
const flag = drawing(paintFlag);
const ground = drawing(ctx =>
  fill(ctx, gradient(ctx, [0, 0, W, 0], ['#000', '#d04010', '#20b070', '#4060ff', '#fff'])),
);
const veil = drawing(ctx =>
  fill(ctx, gradient(ctx, [0, 0, 0, H], ['#ffffff80', '#f0d020c0', '#10a0e080', '#c020a040', '#00000080'])),
);
const upright = drawing(ctx => ctx.drawImage(flag, -46, 0), { width: 36, height: H });

let mediaAssets: MediaAsset[];
beforeAll(async () => {
  mediaAssets = await Promise.all(
    Object.entries({ flag, ground, veil, upright }).map(([id, canvas]) => imageAsset(id, canvas)),
  );
});

/** A true Gaussian with clamped edges. The canvas's own `blur()` is three box filters, whose width is up to 15 % off. */
function blurred(paint: Paint, sigma: number): OffscreenCanvas {
  const offsets = Array.from({ length: 81 }, (_, index) => index - 40);
  const weight = (offset: number) =>
    Math.exp(-0.5 * (offset / sigma) ** 2) / (sigma * Math.sqrt(2 * Math.PI));
  const along = (values: Float32Array, length: number, stride: number) =>
    values.map((_, index) => {
      const at = Math.floor(index / stride) % length;
      const read = (offset: number) =>
        values[index + Math.max(-at, Math.min(length - 1 - at, offset)) * stride] ?? 0;
      return offsets.reduce((sum, offset) => sum + weight(offset) * read(offset), 0);
    });
  return drawing(ctx => {
    paint(ctx);
    const pixels = ctx.getImageData(0, 0, W, H);
    pixels.data.set(along(along(Float32Array.from(pixels.data), W, 4), H, W * 4));
    ctx.putImageData(pixels, 0, 0);
  });
}

function cutOut(
  picture: OffscreenCanvas,
  shape: OffscreenCanvas,
  operation: GlobalCompositeOperation = 'destination-in',
) {
  return drawing(ctx => {
    ctx.drawImage(picture, 0, 0);
    ctx.globalCompositeOperation = operation;
    ctx.drawImage(shape, 0, 0);
  });
}

function place(ctx: Ctx, picture: OffscreenCanvas, { x = 0, y = 0, degrees = 0, scaleX = 1, scaleY = 1 }) {
  ctx.translate(W / 2 + x, H / 2 + y);
  ctx.rotate((degrees * Math.PI) / 180);
  ctx.scale(scaleX, scaleY);
  ctx.drawImage(picture, -W / 2, -H / 2);
}

const image = (mediaId: string, given: Parameters<typeof imageClip>[1] = {}) =>
  imageClip(mediaId, { mediaId, ...given });
const overGround = (element: TimelineElement): GivenPicture => ({
  main: [image('ground')],
  overlay: [track('top', [element])],
});
const flagWith = (given: Partial<ImageElement>) => overGround(image('flag', given));
const effect = (type: string, params = {}, enabled = true) => ({ id: type, type, params, enabled });
const mask = (type: string, params = {}) => [
  { id: 'mask', type, params: { ...DEFAULT_MASK_PARAMS, width: 0.5, height: 0.5, ...params } } as ElementMask,
];
const middle: Paint = ctx => fill(ctx, '#fff', 32, 18, 64, 36);
const scaled = (x: number, y = x) => ({ 'transform.scaleX': x, 'transform.scaleY': y });

/** Two seconds of transition around the seam at 5 s. */
function seam(type: string, right: Partial<ImageElement> = {}): GivenPicture {
  const transitions = [
    { id: 't', type, leftElementId: 'ground', rightElementId: 'flag', duration: seconds(2) },
  ];
  return { main: track('main', [image('ground'), image('flag', { at: 5, ...right })], { transitions }) };
}

interface Limits {
  /** Of 255, in any channel. */
  error: number;
  errorIn2d?: number;
  /** The share of the pixels that may differ by more. */
  outliers: number;
}

const EXACT: Limits = { error: 2, outliers: 0 };
/** Slanted edges are smoothed in different ways. */
const SLANTED: Limits = { error: 24, outliers: 0.01 };
/** The 2D back end blurs with the canvas's box filters. */
const SOFT: Limits = { error: 4, errorIn2d: 14, outliers: 0 };

/** `paint` begins on the ground picture. */
type Case = [name: string, given: GivenPicture & { at?: number; limits?: Limits }, paint: Paint];

const blendCases = BLEND_MODES.map(
  (blendMode): Case => [
    `blend mode ${blendMode}`,
    overGround(image('veil', { params: { blendMode } })),
    ctx => {
      const names: Record<string, string> = { normal: 'source-over', 'plus-lighter': 'lighter' };
      ctx.globalCompositeOperation = (names[blendMode] ?? blendMode) as GlobalCompositeOperation;
      ctx.drawImage(veil, 0, 0);
    },
  ],
);

const transitionCases = [0.25, 0.5, 0.75].flatMap((p): Case[] => {
  const at = 4 + 2 * p;
  const wipe = (direction: string, ...rect: [number, number, number, number]): Case => [
    `wipe ${direction} at ${p}`,
    { ...seam(`wipe-${direction}`), at },
    ctx => ctx.drawImage(flag, ...rect, ...rect),
  ];
  const dip = (color: string): Case => [
    `dip to ${color} at ${p}`,
    { ...seam(`dip-${color}`), at },
    ctx => {
      if (p >= 0.5) ctx.drawImage(flag, 0, 0);
      ctx.globalAlpha = p === 0.5 ? 1 : 0.5;
      fill(ctx, color);
    },
  ];
  const dissolve: Paint = ctx => {
    ctx.globalAlpha = p;
    ctx.drawImage(flag, 0, 0);
  };
  return [
    [`dissolve at ${p}`, { ...seam('dissolve'), at }, dissolve],
    [
      `dissolve into another shape at ${p}`,
      { ...seam('dissolve', { mediaId: 'upright' }), at },
      ctx => {
        fill(ctx, `rgba(0, 0, 0, ${p})`);
        ctx.globalCompositeOperation = 'lighter';
        ctx.globalAlpha = p;
        ctx.drawImage(upright, 46, 0);
      },
    ],
    dip('black'),
    dip('white'),
    wipe('right', 0, 0, W * p, H),
    wipe('left', W * (1 - p), 0, W * p, H),
    wipe('down', 0, 0, W, H * p),
    wipe('up', 0, H * (1 - p), W, H * p),
  ];
});

const placementCases: Case[] = [
  ['nothing', {}, ctx => fill(ctx, '#000')],
  ['the end of a clip', { main: [image('ground')], at: 5 }, ctx => fill(ctx, '#000')],
  [
    'the first overlay track on top, and nothing hidden or without size',
    {
      main: [image('ground')],
      overlay: [
        track('hidden', [imageClip('a', { mediaId: 'ground' })], { hidden: true }),
        track('hidden clip', [imageClip('b', { mediaId: 'ground', hidden: true })]),
        track('no size', [
          imageClip('c', { mediaId: 'ground', params: scaled(0), masks: mask('rectangle') }),
        ]),
        track('top', [image('veil')]),
        track('below', [image('upright')]),
      ],
    },
    ctx => {
      ctx.drawImage(upright, 46, 0);
      ctx.drawImage(veil, 0, 0);
    },
  ],
  ['a mirror', flagWith({ params: scaled(-1, 1) }), ctx => place(ctx, flag, { scaleX: -1 })],
  [
    'a moved, turned and flipped picture',
    {
      ...flagWith({
        params: {
          ...scaled(0.75, -0.5),
          'transform.rotate': 30,
          'transform.positionX': 10,
          'transform.positionY': -6,
        },
      }),
      limits: SLANTED,
    },
    ctx => place(ctx, flag, { x: 10, y: -6, degrees: 30, scaleX: 0.75, scaleY: -0.5 }),
  ],
  [
    'a crop',
    flagWith({ crop: { x: 0.25, y: 0, width: 0.5, height: 1 } }),
    ctx => ctx.drawImage(flag, 32, 0, 64, H, 32, 0, 64, H),
  ],
  [
    'keyframes of position, opacity and colour',
    {
      ...flagWith({
        startTime: seconds(1),
        animations: {
          'transform.positionX': channel([0, 0], [2, 40]),
          opacity: channel([0, 1], [2, 0.5]),
          'color.brightness': channel([0, 0], [2, -80]),
        },
      }),
      at: 2,
    },
    ctx => {
      ctx.globalAlpha = 0.75;
      ctx.filter = 'brightness(0.6)';
      ctx.drawImage(flag, 20, 0);
    },
  ],
];

const maskCases: Case[] = [
  [
    'a mask',
    flagWith({ masks: mask('rectangle') }),
    ctx => ctx.drawImage(cutOut(flag, drawing(middle)), 0, 0),
  ],
  [
    'an inverted mask with an outline',
    flagWith({ masks: mask('rectangle', { inverted: true, strokeWidth: 4, strokeColor: '#ff0' }) }),
    ctx => {
      ctx.drawImage(cutOut(flag, drawing(middle), 'destination-out'), 0, 0);
      ctx.strokeStyle = '#ff0';
      ctx.lineWidth = 4;
      ctx.strokeRect(32, 18, 64, 36);
    },
  ],
  [
    'a mask that turns and flips with its picture',
    {
      ...flagWith({
        masks: mask('rectangle', { centerX: 0.125 }),
        params: { ...scaled(-1, 1), 'transform.rotate': 20 },
      }),
      limits: SLANTED,
    },
    ctx =>
      place(
        ctx,
        cutOut(
          flag,
          drawing(shape => fill(shape, '#fff', 48, 18, 64, 36)),
        ),
        { degrees: 20, scaleX: -1 },
      ),
  ],
  ...[10, 28].map(
    (feather): Case => [
      `a feather of ${feather} on a moving picture`,
      {
        ...flagWith({
          masks: mask('rectangle', { feather }),
          animations: { 'transform.positionX': channel([0, 64], [1, 0]) },
        }),
        at: 1,
        limits: SOFT,
      },
      ctx => ctx.drawImage(cutOut(flag, blurred(middle, feather / Math.sqrt(12))), 0, 0),
    ],
  ),
  [
    'a split with its own feather',
    flagWith({ masks: mask('split', { feather: 32 }) }),
    ctx =>
      ctx.drawImage(
        cutOut(
          flag,
          drawing(ramp => fill(ramp, gradient(ramp, [48, 0, 80, 0], ['#fff0', '#fff']))),
        ),
        0,
        0,
      ),
  ],
  [
    'a wipe over an inverted mask',
    { ...seam('wipe-down', { masks: mask('rectangle', { inverted: true }) }), at: 4.75 },
    ctx => ctx.drawImage(cutOut(flag, drawing(middle), 'destination-out'), 0, 0, W, 27, 0, 0, W, 27),
  ],
];

// At this width an intensity of 75 is a sigma of one pixel.
const effectCases: Case[] = [
  [
    'the colours, then the filters that are on',
    flagWith({
      params: { 'color.hue': 90 },
      effects: [
        effect('sepia', { amount: 50 }),
        effect('grayscale', {}, false),
        effect('unknown'),
        effect('invert'),
      ],
    }),
    ctx => {
      ctx.filter = 'hue-rotate(90deg) sepia(50%) invert(100%)';
      ctx.drawImage(flag, 0, 0);
    },
  ],
  [
    'a keyframed blur of a clip',
    {
      ...flagWith({
        effects: [effect('blur')],
        animations: { 'effects.blur.params.intensity': channel([0, 0], [2, 450]) },
      }),
      at: 1,
      limits: SOFT,
    },
    ctx => ctx.drawImage(blurred(paintFlag, 3), 0, 0),
  ],
  [
    'a blur that shrinks with its clip and keeps its edges',
    { ...flagWith({ effects: [effect('blur', { intensity: 450 })], params: scaled(0.5) }), limits: SOFT },
    ctx => ctx.drawImage(blurred(paintFlag, 6), 32, 18, 64, 36),
  ],
  [
    'a blur of all that lies below it',
    {
      main: [image('flag')],
      overlay: [
        track('top', [image('upright')]),
        track('effect', [effectClip('blur', { params: { intensity: 450 } })]),
      ],
      limits: SOFT,
    },
    ctx => {
      ctx.drawImage(blurred(paintFlag, 6), 0, 0);
      ctx.drawImage(upright, 46, 0);
    },
  ],
  [
    'a vignette',
    overGround(effectClip('vignette', { effectType: 'vignette', params: { amount: 50, size: 100 } })),
    ctx => {
      for (let pixel = 0; pixel < W * H; pixel++) {
        const [x, y] = [pixel % W, Math.floor(pixel / W)];
        const out = Math.hypot((2 * x + 1) / W - 1, (2 * y + 1) / H - 1) / Math.SQRT2;
        fill(ctx, `rgb(0 0 0 / ${0.5 * out * out * (3 - 2 * out)})`, x, y, 1, 1);
      }
    },
  ],
  [
    'a blurred background',
    {
      main: [image('flag', { params: scaled(0.5) })],
      background: { type: 'blur', blurIntensity: 450 },
      limits: SOFT,
    },
    ctx => {
      ctx.drawImage(blurred(paintFlag, 6), 0, 0);
      ctx.drawImage(flag, 32, 18, 64, 36);
    },
  ],
  [
    'blurred backgrounds that dissolve with their clips',
    {
      main: track(
        'main',
        [image('ground', { params: scaled(0.5) }), image('flag', { at: 5, params: scaled(0.5) })],
        {
          transitions: [
            {
              id: 't',
              type: 'dissolve',
              leftElementId: 'ground',
              rightElementId: 'flag',
              duration: seconds(2),
            },
          ],
        },
      ),
      at: 4.5,
      background: { type: 'blur', blurIntensity: 450 },
      limits: SOFT,
    },
    ctx => {
      for (const [picture, alpha] of [
        [ground, 1],
        [flag, 0.25],
      ] as const) {
        ctx.globalAlpha = alpha;
        ctx.drawImage(
          blurred(other => other.drawImage(picture, 0, 0), 6),
          0,
          0,
        );
      }
      for (const [picture, alpha] of [
        [ground, 1],
        [flag, 0.25],
      ] as const) {
        ctx.globalAlpha = alpha;
        ctx.drawImage(picture, 32, 18, 64, 36);
      }
    },
  ],
];

const drawnCases: Case[] = [
  [
    'a gradient background',
    { background: { type: 'color', color: 'linear-gradient(to right, #f00, #00f)' } },
    ctx => fill(ctx, gradient(ctx, [0, 0, W, 0], ['#f00', '#00f'])),
  ],
  [
    'a shape',
    overGround(graphicClip('square', { params: { fill: '#ff8000', ...scaled(0.5) } })),
    ctx => fill(ctx, '#ff8000', 46, 18, 36, 36),
  ],
  [
    'a sticker in its own proportions',
    overGround(stickerClip('s', { intrinsicWidth: 64, intrinsicHeight: 72 })),
    ctx => ctx.drawImage(veil, 32, 0, 64, H),
  ],
  [
    'a text whose size has keyframes',
    {
      ...overGround(
        textClip('Cut', {
          params: { color: '#ff0', 'transform.positionX': -20 },
          animations: { fontSize: channel([0, 20], [2, 60]) },
        }),
      ),
      at: 1,
    },
    ctx => {
      const text = drawing(letters => {
        Object.assign(letters, {
          font: '32px Arial, sans-serif',
          textAlign: 'center',
          textBaseline: 'middle',
          fillStyle: '#ff0',
        });
        letters.fillText('Cut', 44, 36);
      });
      ctx.drawImage(text, 0, 0);
    },
  ],
];

describe.each(['webgl2', '2d'] as const)('composed in %s', kind => {
  test.each([
    ...blendCases,
    ...transitionCases,
    ...placementCases,
    ...maskCases,
    ...effectCases,
    ...drawnCases,
  ])('%s', async (_name, { at = 0, limits = EXACT, ...given }, paint) => {
    onTestFinished(connectRenderNeighbours({ loadStickerImage: async () => ({ source: veil, ...FRAME }) }));
    const { pixelsAt } = openRenderer({ kind, mediaAssets, ...given });
    // What an earlier frame left in the caches must not show.
    await pixelsAt(at - 0.125);
    const drawn = await pixelsAt(at);
    const expected = pixelsOf(
      drawing(ctx => {
        ctx.drawImage(ground, 0, 0);
        paint(ctx);
      }),
    );
    const errors = Array.from({ length: W * H }, (_, pixel) =>
      Math.max(
        ...[0, 1, 2].map(part =>
          Math.abs((drawn[pixel * 4 + part] ?? 0) - (expected[pixel * 4 + part] ?? 0)),
        ),
      ),
    );
    const allowed = (kind === '2d' && limits.errorIn2d) || limits.error;
    const outliers = errors.filter(error => error > allowed).length / errors.length;
    expect(outliers, `the largest error is ${Math.max(...errors)}`).toBeLessThanOrEqual(limits.outliers);
  });
});
