import { useLayoutEffect, useRef, useState } from 'react';
import { isRecord } from '@/common/isRecord';
import {
  listSettings,
  readJsonSetting,
  readSetting,
  removeSetting,
  settingsKeys,
  settingsPrefixes,
  writeSetting,
} from '@/common/settings';

type DraftKey = `${typeof settingsPrefixes.draft}${string}`;

interface StoredDraft {
  at: number;
  value: unknown;
}

const mostStored = 200;
/** The settings store holds 5 MB for everything. A larger draft lasts as long as the page. */
const mostCharacters = 200_000;
/** Drawings: many of them would leave the other settings no room. */
const mostLarge = 16;
const isLarge = (key: string) => (readSetting(key)?.length ?? 0) > 20_000;

const pauseMs = 300;

/** Drafts that aren't stored yet, or that a full settings store has refused. */
const waiting = new Map<DraftKey, StoredDraft>();
let timer: ReturnType<typeof setTimeout> | undefined;

const isStored = (value: unknown): value is StoredDraft => isRecord(value) && typeof value.at === 'number';

const draftKey = (place: string, accountId = readSetting(settingsKeys.accountId) ?? '') =>
  `${settingsPrefixes.draft}${accountId}/${place}` as const;
/** The latest draft: another window may have stored a later one than this. */
function draftAt(key: DraftKey): StoredDraft | undefined {
  const own = waiting.get(key);
  const stored = readJsonSetting<StoredDraft | undefined>(key, isStored, undefined);
  return own && !(stored && stored.at > own.at) ? own : stored;
}

const isAlike = (a: unknown, b: unknown) => typeof a === typeof b && Array.isArray(a) === Array.isArray(b);

/** The first word of a draft's place. */
const kindOf = (key: DraftKey) => key.slice(settingsPrefixes.draft.length).split('/')[1];

/**
 * Nobody comes back to all drafts, so that the oldest make room: those of the kind that has the most. The settings of a
 * tool, one for each picture, must not drive out a script.
 */
function forgetOldest(keys: readonly DraftKey[], most: number) {
  if (keys.length < most) return;
  const kinds = [...new Set(keys.map(kindOf))].map(kind => keys.filter(key => kindOf(key) === kind));
  const [largest = []] = kinds.sort((a, b) => b.length - a.length);
  const ages = largest.map(key => ({ key, at: draftAt(key)?.at ?? 0 })).sort((a, b) => a.at - b.at);
  for (const { key } of ages.slice(0, most / 4)) removeSetting(key);
}

const namesProject = (projectId: string) => (key: DraftKey) => key.includes(`/${projectId}`);
const knownKeys = () => [...new Set([...listSettings(settingsPrefixes.draft), ...waiting.keys()])];

function store() {
  clearTimeout(timer);
  timer = undefined;
  const stored = waiting.size > 0 ? listSettings(settingsPrefixes.draft) : [];
  forgetOldest(stored, mostStored);
  forgetOldest(stored.filter(isLarge), mostLarge);
  for (const [key, draft] of waiting) {
    const text = JSON.stringify(draft);
    if (draftAt(key) !== draft) waiting.delete(key);
    else if (text.length <= mostCharacters && writeSetting(key, text)) waiting.delete(key);
  }
}

function storeSoon() {
  globalThis.addEventListener?.('pagehide', store);
  timer ??= setTimeout(store, pauseMs);
}

/**
 * What was typed or set and not sent yet, on this device, under the account that wrote it. A place names the form and
 * what it is about: "publish/<project>/<node>".
 */
export const drafts = {
  /** With the fields of `empty` that an earlier version didn't have. */
  read<Value>(place: string, empty: Value): Value {
    const value = draftAt(draftKey(place))?.value;
    if (value === undefined || !isAlike(value, empty)) return empty;
    return (isRecord(value) && isRecord(empty) ? { ...empty, ...value } : value) as Value;
  },
  /** What was begun under an account belongs to it, also when another one has logged in since. */
  write(place: string, value: unknown, accountId?: string): void {
    waiting.set(draftKey(place, accountId), { at: Date.now(), value });
    storeSoon();
  },
  /** Who goes on in a copy of a project finds there what he has begun. */
  copy(projectId: string, copyId: string): void {
    for (const key of knownKeys().filter(namesProject(projectId))) {
      const draft = draftAt(key);
      if (draft) waiting.set(key.replace(projectId, copyId) as DraftKey, draft);
    }
    storeSoon();
    const composed = readSetting(settingsPrefixes.consoleDraft + projectId);
    if (composed) writeSetting(`${settingsPrefixes.consoleDraft}${copyId}`, composed);
  },
  /** For a project that is deleted for good. */
  removeOf(projectId: string): void {
    for (const key of knownKeys().filter(namesProject(projectId))) {
      waiting.delete(key);
      removeSetting(key);
    }
  },
  /** The places that begin with this one and have something stored. */
  placesBelow: (place: string): string[] =>
    listSettings(draftKey(place)).map(key => key.slice(draftKey('').length)),
  /** Stores what waits for a pause. A browser that is told to quit gives its pages no `pagehide`. */
  storeNow: store,
  /** Drafts that only this page holds. */
  unstored: (): unknown[] => [...waiting.values()],
  remove(place: string): void {
    const key = draftKey(place);
    waiting.delete(key);
    removeSetting(key);
  },
};

type Next<Value> = Value | ((now: Value) => Value);

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);

/**
 * In place of `useState` for what a form holds: it is still there after Escape, a press beside, another project and a
 * restart. `settle` ends it, once it was accepted or when the user gives it up.
 */
export function useDraft<Value>(place: string, empty: Value) {
  const [held, hold] = useState(() => ({ place, value: drafts.read(place, empty) }));
  const isHeld = held.place === place;
  const value = isHeld ? held.value : drafts.read(place, empty);
  if (!isHeld) hold({ place, value });
  /** Several changes may come between two drawings. */
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  }, [value]);

  function change(next: Next<Value>) {
    const value = typeof next === 'function' ? (next as (now: Value) => Value)(latest.current) : next;
    latest.current = value;
    if (isSame(value, empty)) drafts.remove(place);
    else drafts.write(place, value);
    hold({ place, value });
  }
  function settle() {
    drafts.remove(place);
    latest.current = empty;
    hold({ place, value: empty });
  }
  return [value, change, settle] as const;
}
