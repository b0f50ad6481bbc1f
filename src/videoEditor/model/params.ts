export type ParamValue = number | string | boolean;

/** A flat map of an element's or an effect's values by key, such as "transform.scaleX". */
export type ElementParams = Record<string, ParamValue>;

export const BLEND_MODES = [
  'normal',
  'darken',
  'multiply',
  'color-burn',
  'lighten',
  'screen',
  'plus-lighter',
  'color-dodge',
  'overlay',
  'soft-light',
  'hard-light',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
] as const;

export type BlendMode = (typeof BLEND_MODES)[number];

// Stored params may hold anything. A value of the wrong kind reads as the default.

export function readNumberParam(params: ElementParams | undefined, key: string, fallback: number): number {
  const value = params?.[key];
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

export function readTextParam(params: ElementParams | undefined, key: string, fallback: string): string {
  const value = params?.[key];
  return typeof value === 'string' ? value : fallback;
}

export function readBooleanParam(params: ElementParams | undefined, key: string, fallback: boolean): boolean {
  const value = params?.[key];
  return typeof value === 'boolean' ? value : fallback;
}

export function readChoiceParam<Choice extends string>(
  params: ElementParams | undefined,
  key: string,
  choices: readonly Choice[],
  fallback: Choice,
): Choice {
  return choices.find(choice => choice === params?.[key]) ?? fallback;
}

export function resolveBlendMode({ params }: { params?: ElementParams }): BlendMode {
  return readChoiceParam(params, 'blendMode', BLEND_MODES, 'normal');
}
