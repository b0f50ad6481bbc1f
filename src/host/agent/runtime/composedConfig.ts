/*
 * Compares a dumped runtime configuration with the host's decisions and answers with a message for
 * the first one that doesn't hold. How the dump ended and what it wrote to stderr are judged
 * first, then its stdout is parsed, and rows are looked up by id at any depth. Row names come from
 * runtimeNames, as they do when buildAppPatch writes the patch, so both must be given the same
 * legacyHarness, shellEnabled and plugins; otherwise this looks for rows that the patch never
 * touched.
 */
import { parse } from 'yaml';
import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { runtimeNames, unmatchedPattern } from '../runtimeTable';
import { type BundledPlugin, type Row, rowsIn } from './patch';
import type { CommandRunResult } from './processes';

interface CheckOptions {
  patchPath: string;
  shellEnabled: boolean;
  legacyHarness: boolean;
  plugins: readonly BundledPlugin[];
  warn(text: string): void;
}

const failed = (text: string) => `配置自检失败：${text}`;
/**
 * Masks before cutting, because a secret cut in two at 500 characters might no longer be
 * recognised.
 */
const shorten = (text: string) => maskSecrets(text).slice(0, 500);

/** The first tool of a preset that somebody could still use there. */
const findUnlockedTool = (preset: Row, lockedTools: readonly string[]): string | null =>
  lockedTools.find(tool => {
    // A tool without a row counts as unlocked, since nothing there turns it off. Of several rows,
    // one without disabled: true is enough.
    const rows = rowsIn(preset.config, tool);
    return rows.length === 0 || rows.some(row => row.disabled !== true);
  }) ?? null;

/**
 * Whether the configuration that the runtime composes really holds what the host has decided: a release may have renamed
 * its rows, and then the patch meets nothing. Answers the first decision that is broken, or null.
 */
export function checkComposedConfig(dump: CommandRunResult, options: CheckOptions): string | null {
  const { patchPath, shellEnabled, legacyHarness, plugins, warn } = options;
  const names = runtimeNames(legacyHarness);
  if (dump.failure !== undefined)
    return `配置自检失败（--dump-config 无法执行）：${maskSecrets(dump.failure)}`;
  if (dump.code !== 0) return `配置自检失败（--dump-config 退出码 ${dump.code}）：${shorten(dump.stderr)}`;

  // The pattern's second group is the patch file that a line blames. Misses in patchPath end the
  // check, while those of other files only lead to a warning.
  const unmatched = dump.stderr.split(/\r?\n/).flatMap(line => {
    const [whole, , file] = unmatchedPattern.exec(line) ?? [];
    return whole ? [{ whole, isOurs: file === patchPath }] : [];
  });
  const ours = unmatched.filter(({ isOurs }) => isOurs).map(({ whole }) => whole);
  if (ours.length > 0) return failed(`patch 条目未命中（插件 id 可能已漂移）：${shorten(ours.join('\n'))}`);
  if (unmatched.length > 0)
    warn('[warn] 用户 profile patch 有条目未命中（不归本应用管，已忽略；原文见 dump stderr）');

  let config: unknown;
  try {
    // Empty output parses to null, which has no rows, so it fails at the provider check below and
    // not here.
    config = parse(dump.stdout);
  } catch {
    return failed('合成配置不是合法的 YAML');
  }
  const rowsOf = (id: string) => rowsIn(config, id);
  /** Says how a row isn't disabled; nothing when it is. */
  function notDisabled(id: string): string | undefined {
    const rows = rowsOf(id);
    // every() is true for an empty list, so without this test a renamed row would pass as
    // disabled.
    if (rows.length === 0) return `合成配置里找不到 ${id} 条目`;
    return rows.every(row => row.disabled === true) ? undefined : `合成配置里的 ${id} 不是 disabled: true`;
  }
  const firstNotDisabled = (ids: readonly string[]) => ids.map(notDisabled).find(Boolean);

  const permissions = rowsOf(names.permissionRow).map(({ config: own }) => own);
  if (
    permissions.some(own => isRecord(own) && isRecord(own.presets) && names.fullAccessPreset in own.presets)
  )
    return failed(`合成配置仍含 ${names.fullAccessPreset} 档`);
  // One known route is enough, because buildAppPatch writes a route only for an API that has
  // models.
  const routes = Object.values(names.providers).map(({ route }) => route);
  const hasGateway = rowsOf(names.providersRow).some(
    ({ config: own }) =>
      isRecord(own) && isRecord(own.providers) && routes.some(route => route in (own.providers as Row)),
  );
  if (!hasGateway) return failed('合成配置缺少 parlo provider');

  const shell = shellEnabled ? undefined : firstNotDisabled(names.shellRows);
  if (shell)
    return failed(`shell 默认关未生效（${shell}）。上游 profile 或插件 id 可能已变更，为安全起见拒绝启动。`);
  const foreign = notDisabled(names.foreignModelsRow);
  if (foreign)
    return failed(
      `内置 DeepSeek 官方模型组未被摘掉（${foreign}）。它拿不到我们注入的凭据，留在模型菜单里点了必然失败，为避免误导用户拒绝启动。`,
    );
  const login = firstNotDisabled(names.officialLoginRows);
  if (login) return failed(`官方账号登录未被摘掉（${login}）。它会让模型绕开Parlo网关，为安全起见拒绝启动。`);

  // Built like the list that buildAppPatch locks. With the shell enabled, its rows may stay usable
  // inside presets too.
  const lockedTools = [...names.lockedTools, ...(shellEnabled ? [] : names.shellRows)];
  for (const { id } of names.presets) {
    const rows = rowsOf(id);
    if (rows.length === 0) return failed(`合成配置里找不到 ${id} 条目（创造模式的锁定 patch 未击中）。`);
    for (const row of rows) {
      // A preset that is off as a whole passes unexamined: buildAppPatch turns off those it can't
      // lock.
      const tool = row.disabled === true ? null : findUnlockedTool(row, lockedTools);
      if (tool)
        return failed(
          `创造模式里的 ${tool} 不是 disabled: true。它会让模型自行装插件或执行命令，为安全起见拒绝启动。`,
        );
    }
  }

  const mounted = [
    { entryId: names.market.id, packageName: names.market.packageName, label: '插件市场' },
    ...plugins,
  ];
  for (const { entryId, packageName, label } of mounted) {
    // Id and package must match in the same row, so another package under the expected id doesn't
    // count.
    if (!rowsOf(entryId).some(({ name }) => name === packageName))
      return failed(
        `「${label}」（${entryId}）没有挂载。运行时可能下载不全，请重新安装 TavrelAgent 运行时。`,
      );
  }
  const layout = plugins.some(({ frame }) => frame) ? notDisabled(names.layoutRow) : undefined;
  if (layout)
    return failed(
      `${names.layoutRow} 未被摘掉（${layout}）。上游插件 id 可能已变更，为避免我们的单列外框静默不生效、用户仍在用旧的三列布局拒绝启动。`,
    );

  // Without a plugin that brings experts the default was never patched, and the loop has nothing
  // to do.
  for (const id of plugins.some(({ experts }) => experts) ? names.defaultPresetRows : []) {
    const rows = rowsOf(id);
    if (rows.length === 0)
      return failed(
        `合成配置里找不到 ${id} 条目，Tavrel preset 无法成为默认。上游 row id 可能已变更，为避免新会话静默落回 standard（没有专家工具）拒绝启动。`,
      );
    for (const { config: own } of rows) {
      const value = isRecord(own) ? own.default : undefined;
      if (value !== names.productPreset)
        return failed(
          `${id} 的 default 不是 ${names.productPreset}（当前：${value ?? '缺失'}）。patch 静默未击中，为避免新会话落回 standard 拒绝启动。`,
        );
    }
  }
  for (const id of names.webStartupRows) {
    const rows = rowsOf(id);
    if (rows.length === 0)
      return failed(
        `合成配置里找不到 ${id} 条目，无法确认 --no-open 仍然有效。上游 row id 可能已变更，为避免会话被交给系统默认浏览器拒绝启动。`,
      );
    for (const { config: own } of rows) {
      const value = isRecord(own) ? own.openBrowser : undefined;
      if (value === undefined)
        return failed(
          `${id} 条目里没有 openBrowser 键（将回落成 schema 默认 true）。--no-open 已失效，为避免会话被交给系统默认浏览器拒绝启动。`,
        );
      // The value must still be an expression that mentions webStartup as a whole word. A plain
      // true or false fails, even though false would open no browser.
      if (!/\bwebStartup\b/.test(String(value)))
        return failed(
          `${id} 的 openBrowser 不再由命令行决定（当前值：${value}）。--no-open 已变成哑弹，为避免会话被交给系统默认浏览器拒绝启动。`,
        );
    }
  }
  return null;
}
