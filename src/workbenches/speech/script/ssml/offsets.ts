/** Every slider of the speech editor goes from -10 to 10, with the usual value in the middle. */
export const offsetRange = { min: -10, max: 10, step: 1 };

export interface OffsetScale {
  toOffset(value: number): number;
  toValue(offset: number): number;
}

/** Each step is the same interval to the ear: a half at one end, twice at the other. */
export const multiplierScale: OffsetScale = {
  toOffset: multiplier => Math.round(10 * Math.log2(multiplier)),
  toValue: offset => Math.round(100 * 2 ** (offset / 10)) / 100,
};

/** Loudness from 0 to 100, with the usual one in the middle. */
const loudnessScale = (usual: number): OffsetScale => ({
  toOffset: volume => Math.round((10 * (volume - usual)) / (volume < usual ? usual : 100 - usual)),
  toValue: offset => Math.round(usual + (offset / 10) * (offset < 0 ? usual : 100 - usual)),
});

export const volumeScales = { ssml: loudnessScale(50), loudness: loudnessScale(60) };
export type VolumeKind = keyof typeof volumeScales;
