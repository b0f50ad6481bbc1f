/** In UTF-16 units, as the fields count them. */
export const maxNameLength = 20;

export const nameTakenMessage = '这个名字已经有数字人在用了，换一个吧。';

export const normalizeAvatarName = (text: string): string => text.replace(/\s+/g, ' ').trim();

export function isValidAvatarName(text: string): boolean {
  const { length } = normalizeAvatarName(text);
  return length > 0 && length <= maxNameLength;
}

/** "Anna" and "anna" would be hard to tell apart. */
export const avatarNameKey = (name: string) => normalizeAvatarName(name).toLowerCase();

/** Whether another one than `exceptId` has this name. */
export const isAvatarNameTaken = (
  name: string,
  records: readonly { id: string; name: string }[],
  exceptId?: string,
): boolean =>
  records.some(record => record.id !== exceptId && avatarNameKey(record.name) === avatarNameKey(name));

export const imageNameTaken = '这个名字已经有人像图在用了，换一个吧。';

export const isImageNameTaken = (
  name: string,
  images: readonly { id: string; name: string }[],
  exceptId?: string,
): boolean => images.some(image => image.id !== exceptId && image.name === normalizeAvatarName(name));

/** The first units of a text; a character that would be halved is left out. */
const cut = (text: string, length: number) =>
  text
    .slice(0, length)
    .replace(/[\uD800-\uDBFF]$/, '')
    .trimEnd();

/** The wanted name, or that with the first number behind it that makes it free. Never longer than a name may be. */
export function freeAvatarName(wanted: string, takenNames: Iterable<string>): string {
  const taken = new Set([...takenNames].map(avatarNameKey));
  const name = cut(normalizeAvatarName(wanted), maxNameLength);
  let free = name;
  for (let number = 2; taken.has(avatarNameKey(free)); number++) {
    const ending = ` ${number}`;
    free = cut(name, maxNameLength - ending.length) + ending;
  }
  return free;
}
