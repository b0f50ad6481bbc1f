import { containsQuery } from '@/common/texts';
import { songTitle } from '../model/labels';
import type { MusicWork } from '../model/musicWork';
import type { LibraryFilter, LibrarySort, MusicWorkbenchState } from '../state/musicWorkbench';

export type ListChoice = Pick<
  MusicWorkbenchState,
  'page' | 'wallView' | 'sessionIds' | 'libQuery' | 'libFilter' | 'libSort'
>;

/** A song that failed is no work yet. */
const isLibrarySong = ({ status }: MusicWork) => status !== 'failed';
const isGenerating = ({ status }: MusicWork) => status === 'generating';

const collator = new Intl.Collator('zh-CN', { numeric: true });
const byAge = (a: MusicWork, b: MusicWork) => b.createdAt - a.createdAt;

const orders: Record<LibrarySort, (a: MusicWork, b: MusicWork) => number> = {
  new: (a, b) => Number(isGenerating(b)) - Number(isGenerating(a)) || byAge(a, b),
  name: (a, b) => collator.compare(songTitle(a), songTitle(b)) || byAge(a, b),
  dur: (a, b) => (b.durationSec ?? -1) - (a.durationSec ?? -1) || byAge(a, b),
};

function admits({ page, wallView, sessionIds, libQuery, libFilter }: ListChoice) {
  if (page !== 'lib') return (song: MusicWork) => wallView === 'history' || sessionIds.has(song.id);
  return (song: MusicWork) =>
    isLibrarySong(song) &&
    (libFilter === 'all' || song.kind === libFilter) &&
    containsQuery([song.title, song.style], libQuery);
}

/** The songs on the wall, in its order. */
export const filterAndSortSongs = (songs: readonly MusicWork[], choice: ListChoice): MusicWork[] =>
  songs.filter(admits(choice)).sort(orders[choice.page === 'lib' ? choice.libSort : 'new']);

/** The number of songs in the wall's head. Songs that are being made count only in the list of this session. */
export function countSongs(songs: readonly MusicWork[], choice: ListChoice): number {
  if (choice.page !== 'lib' && choice.wallView === 'session') return countSession(songs, choice);
  const isCounted = choice.page === 'lib' ? isLibrarySong : () => true;
  return songs.filter(song => !isGenerating(song) && isCounted(song)).length;
}

export const countSession = (
  songs: readonly MusicWork[],
  { sessionIds }: Pick<ListChoice, 'sessionIds'>,
): number => songs.filter(({ id }) => sessionIds.has(id)).length;

export const countFinished = (songs: readonly MusicWork[], kind: LibraryFilter): number =>
  songs.filter(song => song.status === 'done' && (kind === 'all' || song.kind === kind)).length;
