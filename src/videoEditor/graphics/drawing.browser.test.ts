// The references are the browser's own SVG and CSS, or plain canvas calls with figures worked out by hand.

import { channel, seconds, textClip } from '@tests/builders/cut';
import { describe, expect, test } from 'vitest';
import { getElementCanvasBounds } from '../geometry/elementBounds';
import { paintCssGradient } from '../gradients/paintGradient';
import { buildDefaultMask, getMaskDefinition, registerMasks } from '../masks/maskRegistry';
import type { Context2D } from '../model/canvas2d';
import type { MaskParams, MaskType } from '../model/masks';
import type { ElementParams } from '../model/params';
import { drawTextLayout } from '../text/drawText';
import { getTextMeasureContext, layoutTextElement } from '../text/measureText';
import { getGraphicDefinition } from './graphicRegistry';
import { renderGraphicThumbnail } from './thumbnails';

const size = { width: 200, height: 100 };

/**
 * The result may be a promise, as with images that have to load; pixelsOf awaits it before it
 * reads the canvas.
 */
type Draw = (ctx: Context2D) => unknown;

/** Over grey, where white, black and transparent all differ. */
async function pixelsOf(draw: Draw): Promise<Uint8ClampedArray> {
  const ctx = new OffscreenCanvas(size.width, size.height).getContext('2d');
  if (!ctx) throw new Error('Nothing to draw with');
  // Drawings may leave a transform or styles behind. Without the restore, the grey below would be
  // laid under only part of the canvas.
  ctx.save();
  await draw(ctx);
  ctx.restore();
  ctx.globalCompositeOperation = 'destination-over';
  ctx.fillStyle = 'grey';
  ctx.fillRect(0, 0, size.width, size.height);
  return ctx.getImageData(0, 0, size.width, size.height).data;
}

async function drawUrl(ctx: Context2D, url: string): Promise<void> {
  const image = Object.assign(new Image(), { src: url });
  // Drawing before the image is decoded would leave the canvas empty.
  await image.decode();
  ctx.drawImage(image, 0, 0);
}

function svg(content: string): Draw {
  const source = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="100" fill="white">${content}</svg>`;
  // The encoding is needed because a bare `#`, as in a hex colour or `url(#g)`, would end the data
  // of the URL. Shapes inherit the white fill unless they set their own.
  return ctx => drawUrl(ctx, `data:image/svg+xml,${encodeURIComponent(source)}`);
}

/** Two ways of drawing the same edge smooth it differently, by up to about a third of a pixel. */
async function expectAlike(actual: Draw, reference: Draw, tolerance = 48): Promise<void> {
  const [ours, theirs] = await Promise.all([pixelsOf(actual), pixelsOf(reference)]);
  // Guards against a reference that failed to draw: each channel is compared with that of the
  // first pixel, and a picture of one flat colour is refused, since an empty drawing could match
  // it.
  expect(theirs.some((value, index) => value !== theirs[index % 4])).toBe(true);
  const worst = ours.reduce(
    (most, value, index) => Math.max(most, Math.abs(value - (theirs[index] ?? 0))),
    0,
  );
  expect(worst).toBeLessThanOrEqual(tolerance);
}

// The cases take different routes through the stops and the geometry. `blue 40px` lies at 0.4 of a
// height of 100; the five stops towards the top left spread to 0.2, 0.4, 0.6, 0.8 and 1; both
// clear stops of the 0.3turn gradient borrow red. `closest-side at 30% 40%` has its centre at 60,
// 40 and radii of 60 and 40. The last case needs the first gradient of the list painted on top.
test.each([
  'linear-gradient(to right, #22d3ee, #0ea5e9, #0284c7)',
  'linear-gradient(red, blue 40px, hsl(120, 100%, 50%))',
  'linear-gradient(to top left, #000 20%, red, #fff 60%, blue, green)',
  'linear-gradient(0.3turn, transparent, #ff0000 70%, rgba(0, 0, 255, 0))',
  'radial-gradient(circle at bottom left, #ff00ff, #00ffff)',
  'radial-gradient(red, blue)',
  'radial-gradient(closest-side at 30% 40%, red, blue)',
  'radial-gradient(circle closest-corner at top, red, blue)',
  'radial-gradient(ellipse 60px 40% at 20px 50%, #fff, transparent), linear-gradient(45deg, red, blue)',
])('%s is painted as CSS paints it', async css => {
  // HTML inside an SVG image needs the XHTML namespace to be rendered. The div takes its width
  // from the foreignObject, but its height has to be given.
  const box = `<div xmlns="http://www.w3.org/1999/xhtml" style="height:100px;background:${css}"/>`;
  const reference = svg(`<foreignObject width="200" height="100">${box}</foreignObject>`);
  // Smooth gradients have no edges to differ on, so only rounding is tolerated.
  await expectAlike(ctx => paintCssGradient({ ctx, ...size, css }), reference, 3);
});

test.each(['linear-gradient(to right, red', 'linear-gradient(nocolour, red)'])(
  '%s paints nothing',
  async css => {
    // An error from the parser or from addColorStop comes before fillRect and is caught, so the
    // canvas must equal an untouched one byte for byte.
    expect(await pixelsOf(ctx => paintCssGradient({ ctx, ...size, css }))).toEqual(await pixelsOf(() => {}));
  },
);

/**
 * Ten points on the unit circle, clockwise from the top, with every second one at a radius of
 * 0.45. It serves the star graphic and the star mask alike.
 */
const STAR =
  '0,-1 .2645,-.3641 .9511,-.309 .428,.1391 .5878,.809 0,.45 -.5878,.809 -.428,.1391 -.9511,-.309 -.2645,-.3641';
/**
 * The tag is left open so that each use can add its own attributes before closing it.
 */
const SQUARE = '<polygon points="100,0 150,50 100,100 50,50"';

// Centred strokes stay within the box: a width of 10 leaves radii of 95 and 45. A negative width
// draws no stroke, and an inside one of 10 leaves 180 by 80 of the fill. 3.6 sides count as 4, and
// an outside stroke of 6 shows as one of 12 with the shape laid over its inner half. 2 sides count
// as 3: that triangle reaches 50 from its centre to a corner and 25 to a side, so a corner radius
// of 80 ends up as 25.
test.each<[string, ElementParams, string]>([
  [
    'ellipse',
    { strokeWidth: 10 },
    '<ellipse cx="100" cy="50" rx="95" ry="45" stroke="black" stroke-width="10"/>',
  ],
  [
    'rectangle',
    { cornerRadius: 25, strokeWidth: -3, fill: 'red' },
    '<rect width="200" height="100" rx="25" fill="red"/>',
  ],
  [
    'rectangle',
    { strokeWidth: 10, strokeAlign: 'inside' },
    '<rect width="200" height="100" fill="black"/><rect x="10" y="10" width="180" height="80"/>',
  ],
  [
    'polygon',
    { sides: 3.6, strokeWidth: 6, strokeAlign: 'outside', stroke: 'blue' },
    `${SQUARE} stroke="blue" stroke-width="12" stroke-linejoin="round"/>${SQUARE}/>`,
  ],
  // Rounded as far as it goes, a triangle is its own incircle.
  [
    'polygon',
    { sides: 2, cornerRadius: 80 },
    '<path d="M78.349 37.5 A25 25 0 0 1 121.651 37.5 A25 25 0 0 1 100 75 A25 25 0 0 1 78.349 37.5"/>',
  ],
  ['star', {}, `<polygon points="${STAR}" transform="translate(100 50) scale(50)"/>`],
])('the graphic %s with %j', async (definitionId, params, reference) => {
  await expectAlike(
    ctx => getGraphicDefinition({ definitionId }).render({ ctx, params, ...size }),
    svg(reference),
  );
});

test('a thumbnail shows the shape with its params', async () => {
  const thumbnail = (fill: string) =>
    renderGraphicThumbnail({ definitionId: 'ellipse', params: { fill }, size: 100 });
  // The blue thumbnail is drawn first and dropped. If a result were reused by shape alone, the red
  // request would get the blue picture.
  thumbnail('blue');
  await expectAlike(
    ctx => drawUrl(ctx, thumbnail('red')),
    svg('<circle cx="50" cy="50" r="50" fill="red"/>'),
  );
});

/**
 * `text` is the weight and size part of the CSS font, not the words to draw.
 */
function font(ctx: Context2D, text: string, align: CanvasTextAlign): void {
  Object.assign(ctx, {
    font: `${text} Arial, sans-serif`,
    textAlign: align,
    textBaseline: 'middle',
    fillStyle: 'white',
  });
}

describe('text', () => {
  test('lines, box and underline are drawn with the sizes that the keyframes give', async () => {
    const element = textClip('title', {
      params: {
        content: 'Hi\nthere',
        textAlign: 'right',
        fontWeight: 'bold',
        textDecoration: 'underline',
        'background.enabled': true,
        'background.paddingX': 5,
        'background.paddingY': 2,
        'background.offsetX': 4,
        'background.cornerRadius': 50,
      },
      animations: {
        fontSize: channel([0, 10], [2, 50]),
        letterSpacing: channel([0, 0], [2, 4]),
        lineHeight: channel([0, 1], [2, 1.4]),
      },
    });
    // Font sizes count in ninetieths of the canvas height, so 90 makes one unit one pixel,
    // although the canvas drawn on is 100 high.
    const layout = layoutTextElement({
      element,
      canvasHeight: 90,
      localTime: seconds(1),
      ctx: getTextMeasureContext(),
    });

    await expectAlike(
      ctx => {
        // The origin of the layout is the right edge of this right-aligned text, at half the
        // height of its lines.
        ctx.translate(150, 50);
        drawTextLayout({
          ctx,
          layout,
          textColor: 'white',
          background: layout.resolvedBackground,
          backgroundColor: 'blue',
        });
      },
      ctx => {
        font(ctx, 'bold 30px', 'right');
        ctx.letterSpacing = '2px';
        const widest = ctx.measureText('there').width;
        const box = new Path2D();
        // Two lines of 36 and a padding of 4 above and below make 80. The given paddings of 5 and
        // 2 come out as 10 and 4 at this font size, the offset of 4 moves the box by 4, and the
        // corner radius of 50 becomes 20, half of half the height.
        box.roundRect(150 - widest - 10 + 4, 10, widest + 20, 80, 20);
        ctx.fillStyle = 'blue';
        ctx.fill(box);
        ctx.fillStyle = 'white';
        for (const [line, y] of [
          ['Hi', 32],
          ['there', 68],
        ] as const) {
          // Letter spacing is set on the context before this, so the measured widths include it,
          // as the underline must.
          const { width, actualBoundingBoxDescent } = ctx.measureText(line);
          ctx.fillText(line, 150, y);
          // The underline is 0.07 of the font size thick, 2.1 here, and lies as far below the
          // lowest ink of its own line.
          ctx.fillRect(150 - width, y + actualBoundingBoxDescent + 2.1, width, 2.1);
        }
      },
      2,
    );
  });

  // Text and background are both white, so the drawing is one solid rectangle that can be compared
  // with the reported bounds.
  test('the bounds of a turned, mirrored text lie on its pixels', async () => {
    const element = textClip('title', {
      params: {
        content: 'Hello',
        textAlign: 'left',
        'background.enabled': true,
        'background.paddingX': 4,
        'background.paddingY': 4,
        'transform.scaleX': -1.5,
        'transform.scaleY': 1.5,
        'transform.rotate': 20,
      },
    });
    const layout = layoutTextElement({
      element,
      canvasHeight: 100,
      localTime: 0,
      ctx: getTextMeasureContext(),
    });
    const {
      cx,
      cy,
      width = 0,
      height = 0,
      rotation,
    } = getElementCanvasBounds({ element, canvasSize: size, localTime: 0 }) ?? {};
    // Applied from the right: a unit square around the origin grows to the size of the bounds,
    // turns about its centre and then moves into place.
    const placed = `translate(${cx} ${cy}) rotate(${rotation}) scale(${width} ${height})`;
    await expectAlike(
      ctx => {
        // The rotation acts first and the mirroring after it, so on the canvas the text leans the
        // other way than 20° alone would make it.
        ctx.setTransform(new DOMMatrix('translate(100px, 50px) scale(-1.5, 1.5) rotate(20deg)'));
        drawTextLayout({
          ctx,
          layout,
          textColor: 'white',
          background: layout.resolvedBackground,
          backgroundColor: 'white',
        });
      },
      svg(`<rect x="-.5" y="-.5" width="1" height="1" transform="${placed}"/>`),
    );
  });
});

describe('masks', () => {
  // Runs while the tests are collected, before a test body asks the registry for a definition.
  registerMasks();

  // Draws one part of a mask in plain white by whichever means its rule offers. The given params
  // replace the defaults for an element as large as the canvas.
  function maskPart(part: 'body' | 'stroke', maskType: MaskType, given: Partial<MaskParams>): Draw {
    const resolvedParams = {
      ...buildDefaultMask({ maskType, elementSize: size }).params,
      ...given,
    } as MaskParams;
    const { feather, strokeWidth } = resolvedParams;
    const rule = getMaskDefinition(maskType).renderer[part];
    return ctx => {
      const input = { resolvedParams, ctx, feather, ...size };
      // Rules that only build a path leave colour and line width to the caller, so these are set
      // before any of them is used.
      Object.assign(ctx, { fillStyle: 'white', strokeStyle: 'white', lineWidth: strokeWidth });
      if (rule?.kind === 'fillPath') ctx.fill(rule.buildPath(input));
      else if (rule?.kind === 'drawOpaque') rule.drawOpaque(input);
      else if (rule?.kind === 'renderStroke') rule.renderStroke(input);
      else if (rule?.kind === 'strokeFromPath') ctx.stroke(rule.buildStrokePath(input));
      else if (feather > 0) rule?.drawWithFeather(input);
      else if (rule?.opaqueFastPath) ctx.fill(rule.opaqueFastPath.buildPath(input));
    };
  }

  // Centre and size are fractions of the element, measured from its middle: 0.1 of 200 and -0.1 of
  // 100 lead to 120, 40, and the half sizes are 50 and 30. These are the figures in `inBox`, so
  // its shapes are written from -1 to 1.
  const box = { centerX: 0.1, centerY: -0.1, width: 0.5, height: 0.6, rotation: 30 };
  const inBox = (shape: string) => `<g transform="translate(120 40) rotate(30) scale(50 30)">${shape}</g>`;
  const corner = { inX: 0, inY: 0, outX: 0, outY: 0 };
  // Points are fractions from the middle and handles are relative to their point: `a` lies at 40,
  // 20 and its handle at 80, 0. From `b` to `c` neither end has a handle, so that side is
  // straight.
  const pen = {
    closed: true,
    path: [
      { ...corner, id: 'a', x: -0.3, y: -0.3, outX: 0.2, outY: -0.2 },
      { ...corner, id: 'b', x: 0.3, y: -0.3 },
      { ...corner, id: 'c', x: 0, y: 0.4, outX: -0.2 },
    ],
  };
  const PEN = '<path d="M40 20 C80 0 160 20 160 20 L100 90 C60 90 40 20 40 20Z"';

  // A split keeps the side its rotation points to: right at 0°, the upper left at 225°, where the
  // line runs through 50, 50. A feather of 20 fades over 10 pixels on either side of the line,
  // from 40 to 60. Cinematic bars run across the whole canvas whatever their width, hence the 18
  // wide rectangle. The default ellipse is a circle 60 across, 0.6 of the shorter side.
  test.each<[MaskType, Partial<MaskParams>, string]>([
    ['split', {}, '<rect x="100" width="100" height="100"/>'],
    ['split', { rotation: 225, centerX: -0.25 }, '<polygon points="0,0 100,0 0,100"/>'],
    [
      'split',
      { rotation: 90, feather: 20 },
      `<linearGradient id="g" x2="0" y1=".4" y2=".6"><stop stop-color="#fff" stop-opacity="0"/>
       <stop offset="1" stop-color="#fff"/></linearGradient><rect width="200" height="100" fill="url(#g)"/>`,
    ],
    ['cinematic-bars', { ...box, width: 1 }, inBox('<rect x="-9" y="-1" width="18" height="2"/>')],
    ['rectangle', box, inBox('<rect x="-1" y="-1" width="2" height="2"/>')],
    ['ellipse', box, inBox('<circle r="1"/>')],
    ['ellipse', {}, '<circle cx="100" cy="50" r="30"/>'],
    ['diamond', box, inBox('<polygon points="0,-1 1,0 0,1 -1,0"/>')],
    ['star', box, inBox(`<polygon points="${STAR}"/>`)],
    ['heart', box, inBox('<path d="M0 -.475 C1 -1.225 1 -.125 0 .725 C-1 -.125 -1 -1.225 0 -.475Z"/>')],
    [
      'freeform',
      { ...pen, rotation: 90, scale: 0.5 },
      `${PEN} transform="translate(100 50) rotate(90) scale(.5) translate(-100 -50)"/>`,
    ],
  ])('the body of a %s (%#)', async (type, params, reference) => {
    await expectAlike(maskPart('body', type, params), svg(reference));
  });

  // Without `fill="none"` the shape would inherit the white fill and hide where the stroke ends.
  const line = (width: number) => `fill="none" stroke="white" stroke-width="${width}"`;
  const DIAMOND = '<polygon points="100,20 130,50 100,80 70,50"';
  const inside = (shape: string, attributes: string) =>
    `<clipPath id="c">${shape}/></clipPath>${shape} ${attributes} clip-path="url(#c)"/>`;

  // A split's stroke is centred on its line, from 96 to 104. Outside the circle of radius 30 the
  // stroke covers 30 to 38, which is a line of 8 at 34. The diamond's 16 wide line is clipped to
  // its inner half, which leaves 8.
  test.each<[MaskType, Partial<MaskParams>, string]>([
    ['split', {}, '<rect x="96" width="8" height="100"/>'],
    ['ellipse', { strokeAlign: 'outside' }, `<circle cx="100" cy="50" r="34" ${line(8)}/>`],
    ['diamond', { strokeAlign: 'inside' }, inside(DIAMOND, line(16))],
    ['freeform', { ...pen, strokeAlign: 'inside' }, inside(PEN, line(8))],
  ])('the stroke of a %s', async (type, params, reference) => {
    await expectAlike(maskPart('stroke', type, { ...params, strokeWidth: 8 }), svg(reference));
  });

  test('a text mask of two lines, and its inside stroke on both', async () => {
    // On a height of 100, a font size of 18 gives 20 pixels. The lines are 24 apart, so they sit
    // 12 above and below the centre, before the scale of 2 and the turn.
    const params = { content: 'AB\nCD', fontSize: 18, centerX: 0.1, scale: 2, rotation: 90 };
    const glyphs: Draw = ctx => {
      ctx.setTransform(new DOMMatrix('translate(120px, 50px) scale(2) rotate(90deg)'));
      font(ctx, '20px', 'center');
      ctx.fillText('AB', 0, -12);
      ctx.fillText('CD', 0, 12);
    };
    await expectAlike(maskPart('body', 'text', params), glyphs, 2);
    // Wider than the glyphs' stems, it covers them exactly.
    await expectAlike(
      maskPart('stroke', 'text', { ...params, strokeWidth: 10, strokeAlign: 'inside' }),
      glyphs,
      2,
    );
  });
});
