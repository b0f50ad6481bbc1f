/** The output sizes that an image edit may ask for. The first is what every model makes unasked. */
export const RESOLUTION_OPTIONS = ['1K', '2K', '4K'] as const;

export type Resolution = (typeof RESOLUTION_OPTIONS)[number];

const [usual] = RESOLUTION_OPTIONS;

/** The sizes for an edit that a model's `supportedSizes` name; an empty list when they name none. */
export const supportedResolutions = (sizes: readonly string[] | undefined): Resolution[] =>
  RESOLUTION_OPTIONS.filter(option => sizes?.includes(option));

export const pickResolution = (chosen: unknown, options: readonly Resolution[]): Resolution =>
  options.find(option => option === chosen) ?? usual;

/** A copy that asks for the chosen size. The usual one is never written. */
export function applyResolution<Params extends object>(
  params: Params,
  chosen: unknown,
  options: readonly Resolution[],
): Omit<Params, 'resolution'> & { resolution?: Resolution } {
  const { resolution: _, ...others } = params as Params & { resolution?: unknown };
  const resolution = pickResolution(chosen, options);
  return resolution === usual ? others : { ...others, resolution };
}
