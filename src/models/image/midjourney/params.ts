/** The settings of Midjourney-style models, as the console offers them. */
export const mjParamRanges = {
  chaos: { min: 0, max: 100, label: '混沌参数', shortLabel: '混沌' },
  stylize: { min: 0, max: 1000, label: '风格化参数', shortLabel: '风格化' },
  weird: { min: 0, max: 3000, label: '怪异参数', shortLabel: '怪异' },
} as const;

export type MjParam = keyof typeof mjParamRanges;

/** A whole number within the parameter's range; its least value when none is given. */
export function clampMjParam(param: MjParam, value: unknown): number {
  const { min, max } = mjParamRanges[param];
  const given = typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : min;
  return Math.min(max, Math.max(min, given));
}
