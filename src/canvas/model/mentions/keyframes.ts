/*
 * 反推 calls the key frames of a film 参考图1, 参考图2: in its text, and in the titles that it gives to their nodes. Such a title
 * outlives renaming, copying and another project.
 */

export interface TitledPicture {
  /** The title that its node was given by the studio. */
  autoName?: string;
}

export const isKeyframeName = (name = ''): boolean => /^参考图\d/.test(name);

export const mentionsKeyframes = (text: string): boolean => /[@＠]参考图\d/.test(text);

/**
 * The pictures that a text means by these names. The next other picture takes the place of one that isn't there: who makes the
 * film anew has a person or a product of his own.
 */
export function keyframesIn<Picture extends TitledPicture>(text: string, pictures: readonly Picture[]) {
  const others = pictures.filter(({ autoName }) => !isKeyframeName(autoName));
  const names = [...new Set(text.match(/(?<=[@＠])参考图\d/g))].sort();
  return names.flatMap(name => {
    const picture = pictures.find(({ autoName }) => autoName?.startsWith(name)) ?? others.shift();
    return picture ? { name, picture } : [];
  });
}
