/*
 * Keeps the merged dock presets in a store that starts from the cached rows and is replaced when
 * the back end answers. Calls of `ensureLoaded` share one fetch; after a failure the presets stay
 * as they are, and a call made once the wait is over tries again. `useDockPresets` starts this on
 * mount and renders again when the snapshot changes.
 */
import { useEffect, useSyncExternalStore } from 'react';
import { createStore } from 'zustand/vanilla';
import { createLog } from '@/common/log';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { publicAdminApi } from '@/platform/adminApi';
import { isOverseasBuild } from '@/platform/features/currentConfigs';
import { buildDockPresetsSnapshot, type DockPresetsSnapshot, sanitizeDockPresetRows } from './dockPresets';

interface DockPresetsOptions {
  fetchRows(): Promise<unknown>;
  /** Holds the rows of the last fetch. Neither call throws. */
  storage?: { read(): unknown; write(rows: unknown): void };
  /** The overseas edition reaches none of the maker's services, and has the shipped presets only. */
  oversea?: boolean;
  now?(): number;
}

const retryAfterMs = 60_000;

const log = createLog('dockPresets');

export function createDockPresetsStore({ fetchRows, storage, oversea, now = Date.now }: DockPresetsOptions) {
  const cached = oversea ? [] : sanitizeDockPresetRows(storage?.read());
  const store = createStore(() => buildDockPresetsSnapshot(cached));
  let attempt: Promise<void> | undefined;
  // No failure yet: the difference to any time is infinite, so the first call isn't held back,
  // even with a clock at 0.
  let failedAt = -Infinity;

  // The rows are cached in their sanitized form. They replace the earlier ones whole, so an added
  // preset that is no longer sent disappears.
  function take(answer: unknown) {
    const rows = sanitizeDockPresetRows(answer);
    storage?.write(rows);
    store.setState(buildDockPresetsSnapshot(rows), true);
  }

  function giveUp(error: unknown) {
    log.warn('拉取失败，沿用缓存/内置默认', error);
    failedAt = now();
    // Clears the way for another fetch. After a success the settled promise stays, and later calls
    // get it back.
    attempt = undefined;
  }

  return {
    getSnapshot: store.getState,
    subscribe: store.subscribe,
    /** Fetches once per run of the studio. Never rejects. */
    ensureLoaded(): Promise<void> {
      if (oversea || now() - failedAt < retryAfterMs) return Promise.resolve();
      // Assigned before anything is awaited, so calls that overlap find the same promise.
      attempt ??= fetchRows().then(take, giveUp);
      return attempt;
    },
  };
}

async function fetchRows(): Promise<unknown> {
  type Answer = { presets?: unknown } | null;
  return (await publicAdminApi<Answer>('GET', '/api/dock-presets', null, { timeoutMs: 8000 }))?.presets;
}

export const dockPresetsStore = createDockPresetsStore({
  fetchRows,
  storage: {
    read: () => readJsonSetting(settingsKeys.dockPresetRows, Array.isArray, []),
    write: rows => writeJsonSetting(settingsKeys.dockPresetRows, rows),
  },
  oversea: isOverseasBuild,
});

export function useDockPresets(): DockPresetsSnapshot {
  // `void` drops the promise, since an effect may return nothing but a cleanup function.
  useEffect(() => void dockPresetsStore.ensureLoaded(), []);
  return useSyncExternalStore(dockPresetsStore.subscribe, dockPresetsStore.getSnapshot);
}
