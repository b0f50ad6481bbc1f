/**
 * Where node data holds media addresses. Saving, packing, copying into another project and the media check all read
 * these lists, so that a field is never moved by one of them and forgotten by another.
 */

/** A node's own medium. The first one that moves into a file also gives the node its `localFilePath` and `hash`. */
export const primaryMediaFields = ['image', 'video', 'audio'] as const;

/** Every field that holds one address. */
export const singleMediaFields = [
  ...primaryMediaFields,
  'thumbnail',
  'assetUrl',
  'url',
  'sourceUrl',
  'refImage',
  'reshootSourceVideo',
  'reshootClip',
  'extendSourceVideo',
  'extendClip',
  'audioCover',
  'panoramaSource',
  'panoramaCover',
  'panoramaReferenceImage',
  'wideImageSource',
  'director3dBackground',
  'comfyuiInputImage',
  'kouboCoverImage',
  'kouboFinalVideo',
] as const;

/** The addresses sent to a model with the last run. They belong to the channel named in `apiRefChannel`. */
export const referenceListFields = ['apiRefImages', 'apiRefVideos', 'apiRefAudios'] as const;

/** Every field that holds a list of addresses. */
export const mediaListFields = [
  'images',
  'refImages',
  'refVideos',
  'refAudios',
  'audioSourceUrls',
  'otherAudioUrls',
  'imageSourceUrls',
  ...referenceListFields,
] as const;

/** The single fields that are not the node's own medium. */
export const secondaryMediaFields = singleMediaFields.filter(
  field => !(primaryMediaFields as readonly string[]).includes(field),
);
