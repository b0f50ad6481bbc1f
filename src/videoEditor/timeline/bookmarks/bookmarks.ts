import { type FrameRate, snapTimeToFrame } from '../../model/frames';
import type { Bookmark } from '../../model/project';
import { type MediaTime, toMediaTime } from '../../model/time';

export type BookmarkUpdates = Omit<Bookmark, 'time'>;

/** A bookmark is addressed by the frame on which it stands. */
interface BookmarkAddress {
  bookmarks: Bookmark[];
  time: MediaTime;
  fps: FrameRate;
}

export function snapBookmarkTime({ time, fps }: { time: MediaTime; fps: FrameRate }): MediaTime {
  return snapTimeToFrame({ time, fps });
}

/** Stored times are snapped too: a bookmark that was set under another frame rate would be out of reach otherwise. */
export function findBookmarkAt({ bookmarks, time, fps }: BookmarkAddress): Bookmark | null {
  const frameTime = snapBookmarkTime({ time, fps });
  return (
    bookmarks.find(bookmark => bookmark.time === time) ??
    bookmarks.find(bookmark => snapBookmarkTime({ time: bookmark.time, fps }) === frameTime) ??
    null
  );
}

export function hasBookmarkAt(address: BookmarkAddress): boolean {
  return findBookmarkAt(address) !== null;
}

// Each edit answers the list that it was given when there is nothing to do.

function replaceBookmark(address: BookmarkAddress, replace: (bookmark: Bookmark) => Bookmark[]): Bookmark[] {
  const { bookmarks } = address;
  const found = findBookmarkAt(address);
  return found ? bookmarks.toSpliced(bookmarks.indexOf(found), 1, ...replace(found)) : bookmarks;
}

export function removeBookmarkFromList(address: BookmarkAddress): Bookmark[] {
  return replaceBookmark(address, () => []);
}

export function toggleBookmarkInList(address: BookmarkAddress): Bookmark[] {
  return hasBookmarkAt(address)
    ? removeBookmarkFromList(address)
    : [...address.bookmarks, { time: snapBookmarkTime(address) }];
}

/** A field that is given as undefined is cleared. */
export function updateBookmarkInList({
  updates,
  ...address
}: BookmarkAddress & { updates: BookmarkUpdates }): Bookmark[] {
  return replaceBookmark(address, bookmark => [{ ...bookmark, ...updates }]);
}

/** A frame that is taken is refused: of two bookmarks there, only one could be reached. */
export function moveBookmarkInList({
  bookmarks,
  fromTime,
  toTime,
  fps,
}: Omit<BookmarkAddress, 'time'> & { fromTime: MediaTime; toTime: MediaTime }): Bookmark[] {
  if (hasBookmarkAt({ bookmarks, time: toTime, fps })) return bookmarks;
  const time = snapBookmarkTime({ time: toTime, fps });
  return replaceBookmark({ bookmarks, time: fromTime, fps }, bookmark => [{ ...bookmark, time }]);
}

/** The bookmarks whose span holds the time, its end included. One without a span applies at its own time only. */
export function bookmarksAtTime({
  bookmarks,
  time,
}: {
  bookmarks: readonly Bookmark[];
  time: MediaTime;
}): Bookmark[] {
  return bookmarks.filter(
    bookmark => bookmark.time <= time && time <= bookmark.time + (bookmark.duration ?? 0),
  );
}

const isTime = (value: unknown): value is number => Number.isFinite(value);

export function normalizeStoredBookmarks({ raw }: { raw: unknown }): Bookmark[] {
  if (!Array.isArray(raw)) return [];
  return raw.flatMap((entry): Bookmark[] => {
    // An older layout stored bare times.
    const { time, note, color, duration }: Record<string, unknown> = isTime(entry)
      ? { time: entry }
      : { ...entry };
    if (!isTime(time)) return [];
    return [
      {
        time: toMediaTime({ time }),
        ...(typeof note === 'string' && { note }),
        ...(typeof color === 'string' && { color }),
        ...(isTime(duration) && { duration: toMediaTime({ time: duration }) }),
      },
    ];
  });
}
