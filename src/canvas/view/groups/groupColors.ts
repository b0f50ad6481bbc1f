export interface GroupColor {
  name: string;
  /** The label, the dot, the selected border and the resize handles. */
  solid: string;
  border: string;
  fill: string;
  /** The halo around the dot and the handles. */
  ring: string;
}

const shade = (color: string, percent: number) => `color-mix(in srgb, ${color} ${percent}%, transparent)`;

function groupColor(name: string, hue: string): GroupColor {
  // A little of the text's colour keeps the label readable on dark and on light themes.
  const solid = `color-mix(in srgb, ${hue} 80%, var(--text-1))`;
  return { name, solid, border: shade(hue, 45), fill: shade(hue, 7), ring: shade(hue, 22) };
}

const grey = groupColor('灰色', '#858b98');

/** Projects store places in this list: new colours go to its end. */
export const groupColorPalette: readonly GroupColor[] = [
  grey,
  groupColor('蓝色', '#3b82f6'),
  groupColor('青色', '#14a8b8'),
  groupColor('绿色', '#2fa866'),
  groupColor('黄色', '#cf9f1c'),
  groupColor('橙色', '#ea7a2c'),
  groupColor('红色', '#e5484d'),
  groupColor('紫色', '#9466f0'),
];

export const groupColorAt = (colorIndex = 0): GroupColor => groupColorPalette[colorIndex] ?? grey;
