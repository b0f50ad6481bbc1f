import { LruMap } from '@/common/lruMap';
import type { PlaybackClip } from './soundClips';
import { bufferSoundSource, openSoundSource, type SoundSource } from './soundSource';

/** Fetched sounds by address. An edit, a seek or an export doesn't fetch them again. */
const librarySounds = new LruMap<string, Blob>(64);

async function fetchLibraryAudio(url: string): Promise<Blob> {
  const kept = librarySounds.get(url);
  if (kept) return kept;
  // A cut may come from somebody else, and name a file of this machine instead.
  const { protocol, pathname } = new URL(url, location.href);
  if (protocol === 'asset:' || pathname.startsWith('/~')) throw new Error('Library audio is no local file');
  const response = await fetch(url);
  if (!response.ok) throw new Error(`Library audio fetch failed: ${response.status}`);
  const file = await response.blob();
  librarySounds.set(url, file);
  return file;
}

export async function openOrigin(origin: PlaybackClip['origin']): Promise<SoundSource | null> {
  if (typeof origin === 'string') return openSoundSource(await fetchLibraryAudio(origin));
  return origin instanceof Blob ? openSoundSource(origin) : bufferSoundSource(origin);
}

/** The open sources of some clips, one for each key. One that failed to open is tried again. */
export class SoundSources {
  private readonly sources = new Map<string, Promise<SoundSource | null>>();

  open({ sourceKey, origin }: PlaybackClip): Promise<SoundSource | null> {
    const known = this.sources.get(sourceKey);
    if (known) return known;
    const source = openOrigin(origin);
    this.sources.set(sourceKey, source);
    source.catch(() => {
      if (this.sources.get(sourceKey) === source) this.sources.delete(sourceKey);
    });
    return source;
  }

  /** Closes every source that none of these clips reads. */
  keepOnly(clips: readonly PlaybackClip[]): void {
    const needed = new Set(clips.map(clip => clip.sourceKey));
    for (const [key, source] of this.sources) {
      if (needed.has(key)) continue;
      this.sources.delete(key);
      source.then(
        opened => opened?.close(),
        () => {},
      );
    }
  }
}
