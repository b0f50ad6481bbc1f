/*
 * Reads and writes how the home was last arranged: its sorting, its view and whether it is folded.
 * Stored values are checked on reading, and an unknown sort or view falls back to a standard one.
 */
import {
  readJsonSetting,
  readSetting,
  settingsKeys,
  writeJsonSetting,
  writeSetting,
} from '@/common/settings';
import { type HomeSort, sortRules } from './listing';

export type HomeView = 'grid' | 'list';

const standardSort: HomeSort = { key: 'modified', dir: sortRules.modified.dir };

function isHomeSort(value: unknown): value is HomeSort {
  // Stored null becomes an empty object, so taking it apart can't throw.
  const { key, dir } = (value ?? {}) as Partial<HomeSort>;
  // Only own keys count, so an inherited name such as "toString" isn't taken for a sort rule.
  return typeof key === 'string' && Object.hasOwn(sortRules, key) && (dir === 'asc' || dir === 'desc');
}

/** How the user left the home. */
export const homeSettings = {
  readSort: (): HomeSort => readJsonSetting(settingsKeys.homeSort, isHomeSort, standardSort),
  writeSort: (sort: HomeSort) => writeJsonSetting(settingsKeys.homeSort, sort),
  readView: (): HomeView => (readSetting(settingsKeys.homeView) === 'list' ? 'list' : 'grid'),
  writeView: (view: HomeView) => writeSetting(settingsKeys.homeView, view),
  /** Undefined until the user has chosen. */
  readFolded(): boolean | undefined {
    const stored = readSetting(settingsKeys.homeFolded);
    // The stored "0" is a non-empty string and so passes the test, giving false; an empty or
    // absent value gives undefined.
    return stored ? stored === '1' : undefined;
  },
  writeFolded: (isFolded: boolean) => writeSetting(settingsKeys.homeFolded, isFolded ? '1' : '0'),
};
