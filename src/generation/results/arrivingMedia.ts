/**
 * The addresses of results that show already and are still on their way into a file. Their thumbnails come with the
 * file, so a node shows such a picture as it is and makes none of its own.
 */
export const arrivingMedia = new Set<string>();
