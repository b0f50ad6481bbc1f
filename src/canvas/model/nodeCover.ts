type CoverFields = Record<
  'images' | 'panoramaSource' | 'wideImageSource' | 'panoramaCover' | 'comicPages',
  unknown
>;

/** The address of the picture that stands for a node. */
export function pickNodeCoverSource(data: Partial<CoverFields>): string | null {
  const candidates = [
    data.images,
    data.panoramaSource,
    data.wideImageSource,
    data.panoramaCover,
    data.comicPages,
  ];
  const isAddress = (value: unknown): value is string => typeof value === 'string' && value !== '';
  return candidates.flat().find(isAddress) ?? null;
}
