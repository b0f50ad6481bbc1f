/** In bytes. */
export const largestUpload = 10 * 1024 * 1024;

/** Mureka hears the first half minute of an upload: the rest needn't travel, and could make it too large. */
export const uploadSeconds = 40;
