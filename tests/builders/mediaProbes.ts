/** Stands in for the media probes in Node, which plays no media: every reference is a picture or clip of this form. */

const size = async () => ({ width: 1280, height: 720 });

export const measureImageSize = size;
export const measureVideoSize = size;
export const probeFrameRate = async () => 30;
export const probeMediaSeconds = async () => 5;
export const totalVideoSeconds = async (urls: readonly string[]) => 5 * urls.length;
