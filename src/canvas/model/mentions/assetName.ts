import { nameEnds } from './parseMentions';

export const maxNameLength = 20;

/** The numbers that the canvas gives to its media: 图片3. */
const autoNamePattern = /^(图片|视频|音频)[1-9]\d*$/;

/** The names of reference images that a prompt reverse writes into its prompts. */
const reservedPattern = /^【?参考图\s*\d*】?$/;

/** Names that stand for nodes and groups without a name: no item may have them. */
const reservedNames = new Set(['节点', '分组', '图片节点', '视频节点', '音频节点', 'assetId']);

const forbiddenCharacters = new RegExp(`[${nameEnds}\\u2064]`, 'g');

/** A dot would end a mention. In a number such as 3.10 another sign stands for it. */
export const withoutForbiddenCharacters = (text: string): string =>
  text.replace(/(?<=\d)\.(?=\d)/g, '-').replace(forbiddenCharacters, '');

export function isAutoNumberName(name: string): boolean {
  return autoNamePattern.test(name);
}

export type NameVerdict = { ok: true; name: string } | { ok: false; error: string };

/** The name as a prompt can mention it. An empty name means none. */
export function validateAssetName(input: string): NameVerdict {
  const reserved = { ok: false, error: '该名称格式被系统占用，请换一个名字' } as const;
  if (reservedPattern.test(input.trim())) return reserved;
  const name = withoutForbiddenCharacters(input);
  if (!name) return { ok: true, name };
  if (name.length > maxNameLength) return { ok: false, error: `名称最多 ${maxNameLength} 个字符` };
  if (reservedNames.has(name)) return reserved;
  if (isAutoNumberName(name)) {
    return { ok: false, error: '该名称与自动编号（图片N/视频N/音频N）冲突，请换一个名字' };
  }
  return { ok: true, name };
}
