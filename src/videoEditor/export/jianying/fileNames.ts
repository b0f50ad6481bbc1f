/** The longest name that Linux and many shared drives allow. A Chinese character takes three bytes. */
const LONGEST_NAME_BYTES = 255;

function splitExtension(name: string): [stem: string[], extension: string] {
  const [, stem = '', extension = ''] = /^(.*?)(\.[^.]{1,10})?$/su.exec(name) ?? [];
  return [[...stem], extension];
}

function sanitizeMaterialFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
  const [stem, extension] = splitExtension(name.replace(/[\\/:*?"<>|\x00-\x1f]/g, '_').trim() || 'media');
  return stem.slice(0, 100).join('') + extension;
}

/** Such as "3-海边.mp4". The number keeps names apart that were cut short. */
export function materialFileName(number: number, mediaName: string): string {
  const [stem, extension] = splitExtension(`${number}-${sanitizeMaterialFileName(mediaName)}`);
  const name = () => stem.join('') + extension;
  while (new TextEncoder().encode(name()).length > LONGEST_NAME_BYTES) stem.pop();
  return name();
}
