import { loadOnce } from '@/common/async';
import { LruMap } from '@/common/lruMap';
import type { PlaybackClip } from './soundClips';
import { bufferSoundSource, openSoundSource, type SoundSource } from './soundSource';

/** Fetched sounds by address. An edit, a seek or an export doesn't fetch them again. */
const librarySounds = new LruMap<string, Promise<Blob>>(64);

async function fetchLibraryAudio(url: string): Promise<Blob> {
  // A cut may come from somebody else, and name a file of this machine instead.
  const { protocol, pathname } = new URL(url, location.href);
  if (protocol === 'asset:' || pathname.startsWith('/~')) throw new Error('Library audio is no local file');
  const response = await fetch(url);
  if (!response.ok) throw new Error(`Library audio fetch failed: ${response.status}`);
  return response.blob();
}

export async function openOrigin(origin: PlaybackClip['origin']): Promise<SoundSource | null> {
  if (typeof origin === 'string')
    return openSoundSource(await loadOnce(librarySounds, origin, () => fetchLibraryAudio(origin)));
  return origin instanceof Blob ? openSoundSource(origin) : bufferSoundSource(origin);
}

/** The open sources of some clips, one for each key. One that failed to open is tried again. */
export class SoundSources {
  private readonly sources = new Map<string, Promise<SoundSource | null>>();

  open({ sourceKey, origin }: PlaybackClip): Promise<SoundSource | null> {
    return loadOnce(this.sources, sourceKey, () => openOrigin(origin));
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
