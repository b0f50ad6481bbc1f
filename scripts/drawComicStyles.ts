/**
 * Draws the pictures by which a comic's style is chosen, one scene in every look: `npx tsx scripts/drawComicStyles.ts`,
 * after a change of src/workbenches/comic/story/builtIn/stylePresets.ts.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';

/**
 * Relative to this script, so it may be started from any directory.
 */
const folder = join(import.meta.dirname, '../public/comic/style-previews');
/**
 * The size of the picture and the range of `scattered`. The paths and rectangles below have 400
 * and 300 written into them, so a change here alone would not stretch the scene.
 */
const [width, height] = [400, 300];

interface Look {
  /**
   * The upper and the lower colour. The lower one is reached at 70% of the height, just below the
   * sea's edge, and also fills the ground behind the scene.
   */
  sky: [string, string];
  /**
   * Also fills the box under the tower's roof.
   */
  sun: string;
  sea: string;
  land: string;
  tower: string;
  /**
   * Also paints the tower's band and roof.
   */
  coat: string;
  skin: string;
  /**
   * Also colours the lashes and, a little darker, the irises.
   */
  hair: string;
  /** The colour and width of outlines; 0 draws none. */
  ink: string;
  /**
   * The edge of the sea gets half of it.
   */
  line: number;
  /** 1 is lifelike. */
  head: number;
  /**
   * Scales the eyes, more in height than in width; 1 is the plain size.
   */
  eye: number;
  /**
   * `hard` lays a darker shape with a sharp edge over coat and face, `soft` fills with a straight
   * gradient, `round` with a radial and much deeper one, and `none` leaves flat colours.
   */
  shade: 'none' | 'hard' | 'soft' | 'round';
  /** A layer over the whole scene. */
  over?: string;
  /** The primitives of an SVG filter for the whole scene. */
  filter?: string;
  /**
   * Takes the colour out of the finished picture and leaves out the blush on the cheeks.
   */
  grey?: boolean;
}

/**
 * What a look doesn't set comes from here; `style_cel` sets nothing and shows exactly this.
 */
const base: Look = {
  sky: ['#8fc7ee', '#fbe6c8'],
  sun: '#fff3cf',
  sea: '#4f93b8',
  land: '#5c7a52',
  tower: '#f4efe6',
  coat: '#d8443c',
  skin: '#f5cfb2',
  hair: '#33262a',
  ink: '#2a2226',
  line: 2.4,
  head: 1,
  eye: 1,
  shade: 'hard',
};

/**
 * Shifts the pixels of the scene by smooth noise, which makes edges waver; `scale` sets how far.
 * The seed is fixed, so each run gives the same picture.
 */
const rough = (scale: number, frequency = 0.03) =>
  `<feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="3" seed="4" result="n"/><feDisplacementMap in="SourceGraphic" in2="n" scale="${scale}"/>`;
/**
 * Multiplies a brownish grain over the picture. The matrix sets a constant colour and takes only
 * the opacity from the noise, times `strength`. It reads a result named "s", which the filter
 * steps before it must have left: `wash` and the blur of `style_photo` both do.
 */
const paper = (strength: number) =>
  `<feTurbulence type="fractalNoise" baseFrequency="0.8" numOctaves="2" seed="8"/><feColorMatrix values="0 0 0 0 0.35 0 0 0 0 0.3 0 0 0 0 0.25 0 0 0 ${strength} 0" result="p"/><feBlend in="p" in2="s" mode="multiply"/>`;
/**
 * Wavering edges with paper grain on top. The first `scale=` in the text of `rough` belongs to the
 * displacement, and the name "s" is slipped in before it for `paper` to find.
 */
const wash = (scale: number, grain: number) =>
  `${rough(scale).replace('/>', '/>').replace('scale=', 'result="s" scale=')}${paper(grain)}`;

/**
 * A slanted grid of dots over the upper part of the picture, down to a height of 240 at the left
 * and 150 at the right. With a size of 7 each tile holds one dot of radius 2.1, so about a quarter
 * of the area is covered.
 */
const dots = (colour: string, size: number, opacity: number) =>
  `<pattern id="dots" width="${size}" height="${size}" patternUnits="userSpaceOnUse" patternTransform="rotate(45)"><circle cx="${size / 2}" cy="${size / 2}" r="${size * 0.3}" fill="${colour}"/></pattern><path d="M0 0H400V150L0 240Z" fill="url(#dots)" opacity="${opacity}"/>`;
/**
 * Speed lines as thin wedges that point at the head, around (280, 140). The tips stop at least 150
 * away, which keeps the face free, and the outer ends at 460 lie beyond the farthest corner of the
 * picture, about 322 away.
 */
const rays = (colour: string, count: number, opacity: number) =>
  Array.from({ length: count }, (_, index) => {
    const angle = (index / count) * 2 * Math.PI;
    // Uneven starts without chance: 150, 187, 164 and so on, always below 210.
    const from = 150 + ((index * 37) % 60);
    const at = (radius: number, turn: number) =>
      `${280 + radius * Math.cos(angle + turn)} ${140 + radius * Math.sin(angle + turn)}`;
    return `<path d="M${at(from, 0)}L${at(460, -0.016)}L${at(460, 0.016)}Z" fill="${colour}" opacity="${opacity}"/>`;
  }).join('');
/**
 * Spreads a shape over the picture so that it looks random but is the same on each run: index 0
 * lands at (23, 17) unturned, index 1 at (120, 78) turned by 47°, and index 4 wraps round to (11,
 * 261). The steps 97 and 61 share no factor with 400 and 300, so places don't line up in short
 * cycles.
 */
const scattered = (shape: (x: number, y: number, turn: number) => string, count: number) =>
  Array.from({ length: count }, (_, index) =>
    shape((index * 97 + 23) % width, (index * 61 + 17) % height, (index * 47) % 360),
  ).join('');
const petals = scattered(
  (x, y, turn) =>
    `<path transform="translate(${x} ${y}) rotate(${turn})" d="M0 0Q6 -9 12 0Q6 6 0 0" fill="#ffb7cf" opacity=".9"/>`,
  22,
);
const stars = scattered(
  (x, y) =>
    `<path d="M${x} ${y - 6}L${x + 1.5} ${y}L${x} ${y + 6}L${x - 1.5} ${y}Z" fill="#fff" opacity=".9"/>`,
  18,
);
/**
 * A glow around the sun, with two faint lens spots. Ids such as "flare" must differ from those
 * that `draw` gives out: "sky", "all", and "f" with a number.
 */
const flare =
  '<radialGradient id="flare"><stop offset="0" stop-color="#fffbe8" stop-opacity=".95"/><stop offset="1" stop-color="#ffe3a8" stop-opacity="0"/></radialGradient><circle cx="120" cy="70" r="190" fill="url(#flare)"/><circle cx="240" cy="170" r="14" fill="#fff" opacity=".25"/><circle cx="290" cy="210" r="24" fill="#ffd9a0" opacity=".18"/>';
/**
 * Darkens the whole picture, from a tenth at the left to three tenths at the right.
 */
const dusk =
  '<linearGradient id="dusk" x2="1"><stop offset="0" stop-color="#050810" stop-opacity=".1"/><stop offset="1" stop-color="#020308" stop-opacity=".3"/></linearGradient><rect width="400" height="300" fill="url(#dusk)"/>';
/**
 * Loose brush strokes, each 80 long. The turn isn't used as an angle but varies bend and width: 47
 * gives a bend of −3 and a width of 4.
 */
const strokes = (colour: string, opacity: number) =>
  scattered(
    (x, y, turn) =>
      `<path d="M${x - 40} ${y}q40 ${(turn % 20) - 10} 80 0" stroke="${colour}" stroke-width="${1 + (turn % 4)}" fill="none" opacity="${opacity}"/>`,
    46,
  );

/**
 * Each key becomes the name of a PNG file. Removing a look leaves its old picture in the folder,
 * as the script only writes.
 */
const looks: Record<string, Partial<Look>> = {
  style_dark: {
    sky: ['#0d1424', '#3a4a63'],
    sun: '#d7e2ee',
    sea: '#14202f',
    land: '#0b0f16',
    tower: '#7d8896',
    coat: '#7c1f26',
    skin: '#b9a79c',
    hair: '#0a0a0e',
    ink: '#05060a',
    line: 3.4,
    over: dusk,
  },
  style_guoman: {
    sky: ['#3f6fd1', '#ffd9a3'],
    sun: '#fff0b8',
    sea: '#2f9fb0',
    land: '#3f7a63',
    coat: '#c8283c',
    hair: '#1a1730',
    line: 1.6,
    shade: 'soft',
    eye: 1.15,
    over: `<circle cx="120" cy="80" r="70" fill="none" stroke="#ffe08a" stroke-width="3" opacity=".8"/>${stars}`,
  },
  style_korean: {
    sky: ['#e9ecf7', '#ffe9e4'],
    sun: '#fff',
    sea: '#bcd0e2',
    land: '#c3cdbd',
    tower: '#fffdf9',
    coat: '#e7a9a4',
    skin: '#fde3d4',
    hair: '#5b4038',
    ink: '#8a6a62',
    line: 1,
    shade: 'soft',
    eye: 1.2,
    over: flare,
  },
  style_shonen: {
    sky: ['#ffcb2f', '#ff7a2b'],
    sun: '#fff6c9',
    sea: '#1d4fa3',
    land: '#2d2f55',
    coat: '#e0242b',
    hair: '#16131c',
    ink: '#0d0b12',
    line: 4,
    over: rays('#fff', 36, 0.85),
  },
  style_shoujo: {
    sky: ['#ffd9ea', '#e6dcff'],
    sun: '#fff',
    sea: '#c7d8f5',
    land: '#cfe0c8',
    coat: '#f28fb1',
    skin: '#ffe6da',
    hair: '#a8683f',
    ink: '#9a5872',
    line: 1.2,
    eye: 1.75,
    shade: 'soft',
    over: petals + stars,
  },
  style_shinkai: {
    sky: ['#1f6fd8', '#ffd2a6'],
    sun: '#fffbe6',
    sea: '#2a7fc4',
    land: '#2f6a4a',
    coat: '#e5563f',
    hair: '#2b2436',
    line: 1.2,
    over: flare,
  },
  style_cel: {},
  style_3d_anime: {
    ink: '#5a4652',
    line: 1,
    shade: 'round',
    eye: 1.5,
    head: 1.12,
    sky: ['#7cc9f5', '#e8f8ff'],
    land: '#74b266',
  },
  style_3d_cg: {
    sky: ['#182a44', '#c98f5f'],
    sun: '#ffdca8',
    sea: '#21455c',
    land: '#33372f',
    tower: '#c2b6a4',
    coat: '#8f3a2c',
    skin: '#d6a888',
    hair: '#1c1512',
    line: 0,
    shade: 'round',
    over: '<linearGradient id="haze" x2="0" y2="1"><stop offset=".4" stop-color="#ffb871" stop-opacity="0"/><stop offset=".65" stop-color="#ffb871" stop-opacity=".35"/><stop offset="1" stop-color="#ffb871" stop-opacity="0"/></linearGradient><rect width="400" height="300" fill="url(#haze)"/><rect width="400" height="22"/><rect y="278" width="400" height="22"/>',
  },
  style_3d_render: {
    sky: ['#ffc7a8', '#fff0cf'],
    sun: '#fff7de',
    sea: '#7fd0cb',
    land: '#9ccf7e',
    tower: '#fff',
    coat: '#ff8a4c',
    skin: '#ffd8bd',
    hair: '#7a4a35',
    line: 0,
    shade: 'round',
    head: 1.25,
    eye: 1.6,
  },
  style_american: {
    sky: ['#ffd21f', '#ff9e2c'],
    sun: '#fff2a8',
    sea: '#1b62b5',
    land: '#12305c',
    tower: '#f7f3e8',
    coat: '#d5202a',
    ink: '#08080c',
    line: 5,
    over: dots('#b3202a', 7, 0.35),
  },
  style_bw: {
    grey: true,
    sky: ['#fff', '#fff'],
    sun: '#fff',
    sea: '#8a8a8a',
    land: '#1c1c1c',
    tower: '#fff',
    coat: '#6c6c6c',
    skin: '#fff',
    hair: '#0c0c0c',
    ink: '#000',
    line: 3,
    eye: 1.3,
    over: dots('#000', 5, 0.4),
  },
  style_bw_narrative: {
    grey: true,
    sky: ['#f3f3f3', '#dedede'],
    sun: '#fff',
    sea: '#c9c9c9',
    land: '#3a3a3a',
    tower: '#ececec',
    coat: '#4a4a4a',
    skin: '#f1f1f1',
    hair: '#202020',
    ink: '#111',
    line: 2.6,
    shade: 'none',
    eye: 0.8,
    filter: wash(9, 0.7),
    over: strokes('#222', 0.22),
  },
  style_ink: {
    sky: ['#f4f1e8', '#e9e5d8'],
    sun: '#c43a2c',
    sea: '#cfd0c8',
    land: '#55585a',
    tower: '#d9d8cf',
    coat: '#6f7476',
    skin: '#f1ebdf',
    hair: '#1e2022',
    ink: '#1e2022',
    line: 3.4,
    shade: 'none',
    filter: wash(14, 0.35),
    over: strokes('#3a3d40', 0.14),
  },
  style_wuxia: {
    sky: ['#c9b58c', '#efe3c4'],
    sun: '#f7edd2',
    sea: '#8a9a7c',
    land: '#3f4f3c',
    tower: '#d8c9a3',
    coat: '#7d3a26',
    skin: '#eccba6',
    hair: '#1d1814',
    ink: '#1d1814',
    line: 3.6,
    filter: wash(6, 0.45),
    over: '<path d="M20 270Q190 150 390 30Q200 140 20 270" fill="#fffbe8" opacity=".85"/>',
  },
  style_watercolor: {
    sky: ['#b9dcec', '#fdeedd'],
    sea: '#8fc3cf',
    land: '#a9c49a',
    coat: '#ec8a7c',
    skin: '#fbe0cc',
    hair: '#7a5a50',
    ink: '#8d7a74',
    line: 1,
    shade: 'soft',
    filter: wash(13, 0.55),
  },
  style_hand_drawn: {
    sky: ['#f9e7b8', '#fbd9b1'],
    sea: '#7fb4b2',
    land: '#93b06f',
    coat: '#e0704a',
    hair: '#6b4630',
    ink: '#5a4034',
    line: 2.4,
    shade: 'none',
    filter: wash(7, 0.8),
    over: strokes('#fff', 0.3),
  },
  style_warm_life: {
    sky: ['#ffd591', '#fff0cf'],
    sun: '#fffbe8',
    sea: '#e0b978',
    land: '#b99b5c',
    tower: '#fff6e3',
    coat: '#d9853b',
    skin: '#fcd7b0',
    hair: '#6a4128',
    ink: '#7a4f30',
    line: 1.6,
    shade: 'soft',
    head: 1.08,
    eye: 1.1,
    over: flare,
  },
  style_chibi: {
    sky: ['#a9e4ff', '#fff4c9'],
    sea: '#6fc9ea',
    land: '#8fd67a',
    coat: '#ff6b6b',
    hair: '#4a3050',
    line: 3.6,
    head: 1.6,
    eye: 2,
    over: stars,
  },
  style_minimal: {
    sky: ['#f5f1e8', '#f5f1e8'],
    sun: '#f0b429',
    sea: '#f5f1e8',
    land: '#f5f1e8',
    tower: '#f5f1e8',
    coat: '#f0b429',
    skin: '#f5f1e8',
    hair: '#2b2b2b',
    ink: '#2b2b2b',
    line: 2.4,
    shade: 'none',
    eye: 0.6,
  },
  style_photo: {
    sky: ['#8a9bb0', '#d9c4ae'],
    sun: '#fbeedb',
    sea: '#56697a',
    land: '#4a4d40',
    tower: '#cfc8bc',
    coat: '#9a4038',
    skin: '#dcb196',
    hair: '#241b18',
    line: 0,
    shade: 'round',
    filter: '<feGaussianBlur stdDeviation="1.1" result="s"/>'.concat(paper(0.25)),
  },
};

/**
 * Takes "#rgb" or "#rrggbb" and lowers each channel by the same share: "#fff" by 0.2 gives
 * rgb(204,204,204). The result is in another notation, so it can't be passed in again.
 */
function darker(colour: string, by: number): string {
  const [r = 0, g = 0, b = 0] = (
    colour.length === 4
      ? [1, 2, 3].map(at => colour.charAt(at).repeat(2))
      : (colour.slice(1).match(/../g) ?? [])
  ).map(part => Number.parseInt(part, 16));
  return `rgb(${[r, g, b].map(part => Math.round(part * (1 - by))).join()})`;
}

function draw(given: Partial<Look>): string {
  // A shallow merge: a look that sets `sky` replaces both of its colours.
  const look = { ...base, ...given };
  const { sky, sun, sea, land, tower, coat, skin, hair, ink, line, head, eye, shade } = look;
  const outline =
    line > 0 ? `stroke="${ink}" stroke-width="${line}" stroke-linejoin="round" stroke-linecap="round"` : '';
  // Gradients that `lit` collects while the scene is put together. They are written into the defs
  // afterwards, so the scene must be finished before the SVG is.
  const fills: string[] = [];
  /** A colour with the light from the upper left, where the look has such. */
  const lit = (colour: string, depth = shade === 'round' ? 0.48 : 0.2) => {
    if (shade !== 'soft' && shade !== 'round') return colour;
    // The number of gradients so far, so the ids run f0, f1, f2 and never repeat within one
    // picture.
    const id = `f${fills.length}`;
    const stops = `<stop offset="0" stop-color="${colour}"/><stop offset="1" stop-color="${darker(colour, depth)}"/>`;
    fills.push(
      shade === 'round'
        ? `<radialGradient id="${id}" cx=".32" cy=".25" r=".85">${stops}</radialGradient>`
        : `<linearGradient id="${id}" x2=".6" y2="1">${stops}</linearGradient>`,
    );
    return `url(#${id})`;
  };
  const shadow = (d: string, colour: string) =>
    shade === 'hard' ? `<path d="${d}" fill="${darker(colour, 0.28)}"/>` : '';
  const eyeAt = (x: number) => {
    // Large eyes grow mostly upwards: at 1 they measure 5.2 by 6, at 2 about 8.4 by 12.
    const [rx, ry] = [5.2 * eye ** 0.7, 6 * eye];
    // White, iris, glint and lashes, in this order, as each covers the one before.
    return `<ellipse cx="${x}" cy="${134}" rx="${rx + 1.6}" ry="${ry + 1}" fill="#fff" opacity=".92"/><ellipse cx="${x}" cy="135" rx="${rx * 0.78}" ry="${ry * 0.9}" fill="${darker(hair, 0.1)}"/><circle cx="${x - rx * 0.25}" cy="${135 - ry * 0.4}" r="${ry * 0.26}" fill="#fff"/><path d="M${x - rx - 2} ${134 - ry * 0.6}Q${x} ${131 - ry * 1.15} ${x + rx + 2} ${134 - ry * 0.6}" fill="none" stroke="${hair}" stroke-width="2.4" stroke-linecap="round"/>`;
  };
  // Painted from back to front: sky, sun, clouds, sea, land, tower, coat, neck, collar, head. The
  // head is scaled about (278, 190), at the neck, so that a larger one grows upwards and stays on
  // the collar: at 1.25 the top of the hair moves from 54 to 20.
  const scene = `
    <rect width="400" height="300" fill="url(#sky)"/>
    <circle cx="120" cy="76" r="34" fill="${sun}"/>
    ${[
      [40, 110, 60],
      [190, 52, 44],
      [330, 96, 70],
    ]
      .map(
        ([x = 0, y = 0, r = 0]) =>
          `<path d="M${x - r} ${y}q${r * 0.3} -${r * 0.4} ${r * 0.7} -${r * 0.22}q${r * 0.3} -${r * 0.45} ${r * 0.75} -${r * 0.05}q${r * 0.5} -${r * 0.1} ${r * 0.6} ${r * 0.27}z" fill="#fff" opacity=".55"/>`,
      )
      .join('')}
    <path d="M0 196H400V300H0Z" fill="${sea}" ${line ? `stroke="${ink}" stroke-width="${line * 0.5}"` : ''}/>
    ${[212, 232, 256].map((y, index) => `<path d="M${10 + index * 50} ${y}h70M${170 - index * 30} ${y + 9}h46" stroke="#fff" stroke-width="2.4" opacity=".5"/>`).join('')}
    <path d="M0 214Q46 172 104 190Q142 204 156 300H0Z" fill="${lit(land)}" ${outline}/>
    <path d="M56 186L64 84H92L100 188Z" fill="${lit(tower)}" ${outline}/>
    <path d="M61.500 116L94.500 116L96.500 138L59.500 138Z" fill="${coat}"/>
    <path d="M60 84H96V66H60Z" fill="${sun}" ${outline}/><path d="M56 66L78 48L100 66Z" fill="${coat}" ${outline}/>
    <path d="M178 300Q186 214 244 202H312Q372 214 384 300Z" fill="${lit(coat)}" ${outline}/>
    ${shadow('M312 202Q372 214 384 300H330Q338 240 312 202Z', coat)}
    <path d="M262 176V206Q278 226 296 206V176Z" fill="${darker(skin, 0.14)}" ${outline}/>
    <path d="M244 202Q262 232 278 232Q296 232 312 202L300 196Q278 222 258 196Z" fill="${darker(coat, 0.15)}" ${outline}/>
    <g transform="translate(278 190) scale(${head}) translate(-278 -190)">
      <path d="M216 150Q206 58 278 54Q350 58 342 150Q338 176 322 190L234 190Q220 174 216 150Z" fill="${lit(hair)}" ${outline}/>
      <path d="M234 118Q232 160 252 178Q278 198 304 178Q324 160 322 118Q300 88 278 88Q256 88 234 118Z" fill="${lit(skin, 0.12)}" ${outline}/>
      ${shadow('M322 118Q324 160 304 178Q292 188 280 189Q312 160 310 104Z', skin)}
      ${eyeAt(259)}${eyeAt(298)}
      <path d="M270 167Q278 ${172 + eye * 2} 287 166" fill="none" stroke="${darker(skin, 0.55)}" stroke-width="2.4" stroke-linecap="round"/>
      <ellipse cx="250" cy="154" rx="8" ry="4" fill="#f0766a" opacity="${look.grey ? 0 : 0.26}"/><ellipse cx="308" cy="154" rx="8" ry="4" fill="#f0766a" opacity="${look.grey ? 0 : 0.26}"/>
      <path d="M228 136Q226 80 278 72Q332 80 328 136Q318 112 306 100Q304 116 294 122Q290 104 276 98Q262 120 244 122Q234 124 228 136Z" fill="${lit(hair)}" ${outline}/>
    </g>`;
  // The plain ground lies outside the filtered group, so it shows through where the noise pulls
  // the scene's edges inwards. `over` comes after the group and stays unfiltered.
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">
    <defs><linearGradient id="sky" x2="0" y2=".7"><stop offset="0" stop-color="${sky[0]}"/><stop offset="1" stop-color="${sky[1]}"/></linearGradient>${fills.join('')}
    ${look.filter ? `<filter id="all" x="-5%" y="-5%" width="110%" height="110%">${look.filter}</filter>` : ''}</defs>
    <rect width="400" height="300" fill="${sky[1]}"/><g ${look.filter ? 'filter="url(#all)"' : ''}>${scene}</g>${look.over ?? ''}</svg>`;
}

await mkdir(folder, { recursive: true });
for (const [styleId, look] of Object.entries(looks)) {
  // At 72 dots per inch one SVG unit is one pixel, so the picture comes out at 400 by 300.
  const picture = sharp(Buffer.from(draw(look)), { density: 72 });
  // A palette of 128 colours keeps the files small, at the cost of slightly coarser gradients.
  await (look.grey ? picture.grayscale() : picture)
    .png({ palette: true, colours: 128, compressionLevel: 9 })
    .toFile(join(folder, `${styleId}.png`));
}
