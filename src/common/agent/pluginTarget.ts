export type CheckedPluginTarget = { ok: true; target: string } | { ok: false; reason: string };

const longestTarget = 214;
const plainName = /^[a-z0-9][a-z0-9._-]*$/;
const refuse = (reason: string) => ({ ok: false as const, reason });

/** A package of the registry, "@scope/name" or "name", with a version or tag behind an "@" if the user wants one. */
export function checkPluginTarget(value: unknown): CheckedPluginTarget {
  const target = typeof value === 'string' ? value.trim() : '';
  if (!target) return refuse('请输入 npm 包名');
  if (target.length > longestTarget) return refuse(`包名过长（上限 ${longestTarget} 个字符）`);
  if (target.startsWith('-')) return refuse('包名不能以 - 开头（会被当成命令行选项）');
  if (/^(?:(?:file|github|https?|ssh):|git[+:]|[./])/i.test(target))
    return refuse('本期只支持 npm 包名，不支持 git / 本地路径 / URL');

  const at = target.indexOf('@', 1);
  const version = at < 0 ? undefined : target.slice(at + 1);
  if (version === '') return refuse('包名格式不合法（@ 后缺少版本）');
  if (version && !/^[a-z0-9][a-z0-9.+-]*$/i.test(version)) return refuse('版本号格式不合法');

  const name = at < 0 ? target : target.slice(0, at);
  const parts = name.startsWith('@') ? name.slice(1).split('/') : [name];
  if (name.startsWith('@') && (parts.length !== 2 || !parts[0]))
    return refuse('包名格式不合法（scope 形态应为 @scope/name）');
  if (name.includes('/') && !name.startsWith('@'))
    return refuse('包名格式不合法（只有 @scope/name 才允许斜杠）');
  return parts.every(part => plainName.test(part))
    ? { ok: true, target }
    : refuse('包名只能含小写字母、数字与 - _ .');
}
