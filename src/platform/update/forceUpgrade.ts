/*
 * Decides whether the running version is blocked until it is upgraded. `checkForceUpgrade` asks
 * the release service and keeps the minimum version it names in a cache; when no answer comes,
 * `decideFromCache` compares the running version with that minimum. Failures of the awaited parts
 * are logged and replaced by a fallback value, so they don't end the check. `runForceUpgradeCheck`
 * supplies the real parts from the platform's shell.
 */
import {
  changelogText,
  type ForceUpgradeCache,
  readUpdateCheckAnswer,
  type UpdateCheckAnswer,
  type UpdateMirror,
  type UpgradeMethods,
  updateCheckPath,
} from '@/common/bridge/updateApi';
import { createLog } from '@/common/log';
import { compareVersions } from '@/common/versions';
import { publicAdminApi } from '../adminApi';
import { platformHost } from '../platformHost';

const log = createLog('ForceUpgrade');

export interface ForceUpgradeInfo {
  currentVersion: string;
  minVersion: string;
  /** "cache": the release service couldn't be asked, and nothing more than the versions is known. */
  reason: 'server' | 'cache';
  /**
   * The fields from here on are filled only for "server".
   */
  latestVersion?: string;
  changelog?: string;
  mirrors?: UpdateMirror[];
  downloadUrl?: string;
  upgradeMethods?: UpgradeMethods;
}

export type ForceUpgradeDecision = { blocked: false } | { blocked: true; info: ForceUpgradeInfo };

export interface ForceUpgradeParts {
  /** Rejects when the release service can't be reached. */
  fetchUpdateCheck(version: string, platform: string): Promise<UpdateCheckAnswer>;
  readCache(): Promise<ForceUpgradeCache | null>;
  writeCache(cache: ForceUpgradeCache): Promise<unknown>;
  clearCache(): Promise<unknown>;
  getCurrentVersion(): Promise<string>;
  getPlatform(): string;
  now(): number;
}

const listOf = <Item>(list: Item[] | undefined) => (Array.isArray(list) ? list : []);

/**
 * Makes a handler for `catch` that logs the complaint and lets the chain go on with `value`.
 */
function fallBackTo<Value>(value: Value, complaint: string) {
  return (error: unknown) => {
    log.warn(complaint, error);
    return value;
  };
}

async function decideFromCache(
  currentVersion: string,
  parts: ForceUpgradeParts,
): Promise<ForceUpgradeDecision> {
  const cache = await parts.readCache().catch(fallBackTo(null, '读缓存失败（视为无缓存）:'));
  const minVersion = cache?.minRequiredVersion;
  // Only a version below the minimum is blocked: with 1.5.0 cached, 1.4.0 is blocked and 1.5.0
  // isn't.
  return minVersion && compareVersions(currentVersion, minVersion) < 0
    ? { blocked: true, info: { currentVersion, minVersion, reason: 'cache' } }
    : { blocked: false };
}

/** Whether this version may still be used. The release service decides; offline, the minimum that it last named. */
export async function checkForceUpgrade(parts: ForceUpgradeParts): Promise<ForceUpgradeDecision> {
  const currentVersion = await parts
    .getCurrentVersion()
    .catch(fallBackTo('1.0.0', 'getCurrentVersion 失败，使用 1.0.0 兜底:'));
  const answer = await parts
    .fetchUpdateCheck(currentVersion, parts.getPlatform())
    .catch(fallBackTo(undefined, '网络校验失败，回退到缓存:'));
  // Only a missing answer leads to the cache. An answer without `forceUpgrade` is still an answer
  // and goes on below.
  if (!answer) return decideFromCache(currentVersion, parts);

  const { required, minVersion } = answer.forceUpgrade ?? {};
  // Without a minimum nothing is blocked, even if `required` is true, and the cache is cleared so
  // that a withdrawn minimum can't block a later offline start.
  if (!minVersion) {
    await parts.clearCache().catch(fallBackTo(undefined, '清缓存失败（忽略）:'));
    if (required) log.warn('forceUpgrade.required=true but minVersion missing; treating as false');
    return { blocked: false };
  }
  // Written before `required` is looked at, so a minimum that doesn't block now can do so offline:
  // 1.4.0 passes here with `required` false and 1.5.0 named, but is blocked from the cache.
  await parts
    .writeCache({ minRequiredVersion: minVersion, checkedAt: parts.now() })
    .catch(fallBackTo(undefined, '写缓存失败（忽略）:'));
  if (required !== true) return { blocked: false };
  const info: ForceUpgradeInfo = {
    currentVersion,
    minVersion,
    reason: 'server',
    latestVersion: answer.version,
    changelog: changelogText(answer.changelog),
    mirrors: listOf(answer.strategies).flatMap(strategy => listOf(strategy?.mirrors)),
    downloadUrl: answer.downloadUrl,
    upgradeMethods: answer.upgradeMethods,
  };
  return { blocked: true, info };
}

export function runForceUpgradeCheck(): Promise<ForceUpgradeDecision> {
  const { shell } = platformHost;
  return checkForceUpgrade({
    // A rejected request and an answer that the reader throws on both reject here, which sends the
    // check to the cache.
    fetchUpdateCheck: (version, platform) =>
      publicAdminApi('GET', updateCheckPath(version, platform)).then(readUpdateCheckAnswer),
    readCache: shell.readForceUpgradeCache,
    writeCache: shell.writeForceUpgradeCache,
    clearCache: shell.clearForceUpgradeCache,
    getCurrentVersion: shell.getCurrentVersion,
    getPlatform: () => shell.platform,
    now: Date.now,
  });
}
