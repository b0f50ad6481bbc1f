/**
 * Draws the atlas of facial expressions that image models are shown: `npx tsx scripts/drawExpressions.ts`, after a change
 * of src/workbenches/imageTools/emotion/expressions.ts.
 */
import { join } from 'node:path';
import sharp from 'sharp';
import { emotionGrid, expressions, type FaceValues } from '../src/workbenches/imageTools/emotion/expressions';

/**
 * The paths in drawFace are written for 256 units with the middle at 128, and the SVG has no view
 * box. Another value here would crop the face or leave a margin, not scale it.
 */
const cell = 256;
const folder = join(import.meta.dirname, '../src/workbenches/imageTools/emotion');
/** The size of the panel's cells, near that on screen: if scaled down far, each would need a decoding of its own. */
const smallCell = 80;

const skin = '#e3b598';
const shade = '#c08a6c';
const dark = '#3a2a25';

/** Draws one eye, with its nose side at the left; the caller mirrors it for the other eye. */
function drawEye({ lid = 1, squint = 0, gaze: [x, y] = [0, 0] }: FaceValues, side: 1 | -1, id: string) {
  // Y grows downwards, so height is subtracted. A quadratic curve passes about halfway to its
  // control point: lid 1 puts that at 1 - 20.8 = -19.8, and the lid peaks near -10.
  const upper = 13 * lid;
  const lower = 8 * (1 - 0.75 * squint);
  const isClosed = lid < 0.15;
  // A closed eye is one line without an iris. With squint above 0.4 it arches upwards, as in
  // laughter; otherwise it hangs down.
  const bend = isClosed ? (squint > 0.4 ? -9 : 6) : 0;
  const upperLid = `M 12 1 Q 28 ${1 - upper * 1.6} 45 0`;
  if (isClosed)
    return `<path d="M 12 1 Q 28 ${1 + bend * 1.4} 45 0" fill="none" stroke="${dark}" stroke-width="3.4" stroke-linecap="round"/>`;
  // The caller mirrors one eye, so side turns its gaze back and both irises move the same way: x =
  // 1 shifts each by 8 to the right of the picture. The id must differ between the eyes, as clip
  // paths are looked up in the whole SVG.
  return `
    <clipPath id="${id}"><path d="${upperLid} Q 28 ${lower * 1.5} 12 1 Z"/></clipPath>
    <g clip-path="url(#${id})">
      <rect x="8" y="-30" width="42" height="50" fill="#fdfaf6"/>
      <circle cx="${28.5 + side * x * 8}" cy="${-2 + y * 5}" r="8.6" fill="#6b4630"/>
      <circle cx="${28.5 + side * x * 8}" cy="${-2 + y * 5}" r="4.2" fill="#15100e"/>
      <circle cx="${31 + side * x * 8}" cy="${-5 + y * 5}" r="1.9" fill="#fff"/>
    </g>
    <path d="${upperLid}" fill="none" stroke="${dark}" stroke-width="3.2" stroke-linecap="round"/>
    <path d="M 14 3 Q 28 ${lower * 1.5 + 1} 43 2" fill="none" stroke="${shade}" stroke-width="1.4"/>
    <path d="M 14 ${-5 - upper * 0.5} Q 28 ${-7 - upper * 1.35} 45 ${-6 - upper * 0.3}" fill="none" stroke="${shade}" stroke-width="1.3"/>`;
}

function drawBrow({ brow = 0, frown = 0 }: FaceValues, lift: number) {
  const top = -25 - 11 * brow - lift;
  // A frown pulls the nose end down and the outer end slightly up. From a top of -25, frown 0
  // gives -25 and -20, frown 1 gives -15 and -23.
  const [inner, outer] = [top + 10 * frown, top + 5 - 3 * frown];
  return `<path d="M 9 ${inner + 2} Q 26 ${Math.min(inner, outer) - 8} 49 ${outer + 2} Q 27 ${Math.min(inner, outer) - 1} 10 ${inner + 9} Z" fill="${dark}" stroke="${dark}" stroke-width="1.5" stroke-linejoin="round"/>`;
}

function drawMouth({ corners = 0, smirk = 0, open = 0, width = 1, teeth = false }: FaceValues) {
  const half = 27 * width;
  // The mouth isn't mirrored, so a smirk can lift the right end by 9 while the left sinks by 4.
  const [left, right] = [-10 * corners + 4 * smirk, -10 * corners - 9 * smirk];
  // The middle sags as the corners rise, which makes the smile's curve. These are control points,
  // so the lips part by half their distance: about 29 at open 1, not 58.
  const upper = 7 * corners - 10 * open;
  const lower = upper + 58 * open;
  const upperLip = `M ${-half} ${left} Q 0 ${upper} ${half} ${right}`;
  const lips = '#b4625a';
  // Below this the gap would be under one unit, so closed lips with a line between them are drawn,
  // and teeth has no effect.
  if (open < 0.03)
    return `
      <path d="${upperLip} Q 0 ${upper + 15} ${-half} ${left} Z" fill="${lips}" opacity="0.75"/>
      <path d="M ${-half * 0.8} ${left * 0.8} Q -5 ${upper - 9} 0 ${upper / 2 - 3} Q 5 ${upper - 9} ${half * 0.8} ${right * 0.8} Q 0 ${upper + 1} ${-half * 0.8} ${left * 0.8}" fill="${lips}"/>
      <path d="${upperLip}" fill="none" stroke="#6e2f2c" stroke-width="2.6" stroke-linecap="round"/>`;
  const shape = `${upperLip} Q 0 ${lower} ${-half} ${left} Z`;
  return `
    <clipPath id="mouth"><path d="${shape}"/></clipPath>
    <g clip-path="url(#mouth)">
      <rect x="-50" y="-40" width="100" height="110" fill="#561c1f"/>
      <ellipse cx="0" cy="${(upper + lower) / 2 + 18 * open}" rx="${half * 0.6}" ry="${14 * open + 2}" fill="#c4696a"/>
      ${teeth ? `<path d="${upperLip} L ${half} ${right + 4} Q 0 ${upper + 13} ${-half} ${left + 4} Z" fill="#fffdf8"/>` : ''}
    </g>
    <path d="${shape}" fill="none" stroke="${lips}" stroke-width="5" stroke-linejoin="round"/>`;
}

const fold = (d: string, strength: number) =>
  strength > 0.1
    ? `<path d="${d}" fill="none" stroke="${shade}" stroke-width="2.2" stroke-linecap="round" opacity="${Math.min(0.9, strength)}"/>`
    : '';

function drawFace(face: FaceValues): string {
  const { corners = 0, open = 0, frown = 0, doubt = 0, tears = false } = face;
  const jaw = 12 * open;
  const cheeks = Math.max(0, corners);
  const tear = `<path d="M 30 10 Q 37 26 34 35 Q 29 42 24 35 Q 22 26 30 10" fill="#a9d8f5" stroke="#6fb2dc"/>`;
  // Both halves are drawn from the middle of the face outwards, and a sign of -1 mirrors them.
  // Doubt breaks the symmetry: it raises the right brow by 14 and lowers the left by 3.
  const side = (sign: 1 | -1) => `
    <g transform="translate(128 121) scale(${sign} 1)">
      <ellipse cx="36" cy="33" rx="17" ry="12" fill="#e0816f" opacity="${0.12 + 0.3 * cheeks}"/>
      ${drawEye(face, sign, sign === 1 ? 'right' : 'left')}
      ${drawBrow(face, sign === 1 ? 14 * doubt : -3 * doubt)}
      ${fold('M 17 40 Q 33 47 36 66', cheeks * 0.8)}
      ${fold('M 4 -24 L 6 -12', frown)}
      ${tears ? tear : ''}
    </g>`;
  // Later shapes cover earlier ones, so the back hair comes before the face and the front hair
  // after it. At open 1 the chin drops by 12 and the mouth by 2.4.
  return `
    <svg xmlns="http://www.w3.org/2000/svg" width="${cell}" height="${cell}">
      <defs>
        <radialGradient id="room" cx="50%" cy="40%" r="75%"><stop offset="0" stop-color="#f1eeea"/><stop offset="1" stop-color="#cdc7c1"/></radialGradient>
        <radialGradient id="skin" cx="42%" cy="38%" r="70%"><stop offset="0" stop-color="#f3cdb3"/><stop offset="0.65" stop-color="${skin}"/><stop offset="1" stop-color="#cc977a"/></radialGradient>
      </defs>
      <rect width="${cell}" height="${cell}" fill="url(#room)"/>
      <path d="M 98 190 L 98 232 Q 60 240 44 256 L 212 256 Q 196 240 158 232 L 158 190 Z" fill="${shade}"/>
      <path d="M 30 256 Q 66 232 98 230 Q 128 250 158 230 Q 190 232 226 256 Z" fill="#59616d"/>
      <ellipse cx="57" cy="128" rx="10" ry="18" fill="${skin}"/><ellipse cx="199" cy="128" rx="10" ry="18" fill="${skin}"/>
      <path d="M 50 116 C 40 40 84 12 128 12 C 172 12 216 40 206 116 L 194 128 L 62 128 Z" fill="${dark}"/>
      <path d="M 60 112 C 62 66 92 50 128 50 C 164 50 194 66 196 112 C 198 ${160 + jaw} 166 ${218 + jaw} 128 ${220 + jaw} C 90 ${218 + jaw} 58 ${160 + jaw} 60 112 Z" fill="url(#skin)"/>
      <path d="M 58 104 C 62 62 92 44 140 42 C 170 46 194 66 198 104 C 186 84 172 74 150 70 C 118 78 78 72 58 104 Z" fill="${dark}"/>
      ${side(-1)}${side(1)}
      <path d="M 124 128 Q 119 149 115 154 Q 117 161 128 161 Q 139 161 141 154" fill="none" stroke="${shade}" stroke-width="2.6" stroke-linecap="round"/>
      <g transform="translate(128 ${185 + jaw * 0.2})">${drawMouth(face)}</g>
    </svg>`;
}

/**
 * A density of 144 is twice sharp's default, so each face is drawn at 512 pixels and scaled down
 * to 256, which smooths the edges.
 */
const cells = await Promise.all(
  expressions.map(async ({ row, col, face }) => ({
    input: await sharp(Buffer.from(drawFace(face)), { density: 144 })
      .resize(cell, cell)
      .png()
      .toBuffer(),
    left: col * cell,
    top: row * cell,
  })),
);
const side = emotionGrid * cell;
/**
 * Kept as lossless PNG, so that both files are compressed from the same pixels and the small one
 * doesn't inherit the losses of the large one.
 */
const atlas = await sharp({ create: { width: side, height: side, channels: 3, background: '#fff' } })
  .composite(cells)
  .png()
  .toBuffer();
await sharp(atlas).webp({ quality: 88 }).toFile(join(folder, 'expressions.webp'));
await sharp(atlas)
  .resize(emotionGrid * smallCell)
  .webp({ quality: 88 })
  .toFile(join(folder, 'expressionsSmall.webp'));
