import { BlobReader, BlobWriter, type Entry, type FileEntry, ZipReader } from '@zip.js/zip.js';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { readMusicArchive, readMusicAudio, storeMusicFile } from '../../media/musicFiles';
import { songAudioExtension } from '../../model/labels';
import type { MusicAudioRef, MusicStems } from '../../model/musicWork';
import { trackName } from './stemModes';

/** One row of a split song. */
export interface StemItem {
  key: string;
  name: string;
  extension: string;
  isMidi: boolean;
  /** Where it can be heard at once; a track in an archive has to be unpacked first. */
  url?: string;
  read(): Promise<Blob>;
  /** Stores the track as a file of its own, which the canvas and the library can hold. */
  store(): Promise<MusicAudioRef>;
}

const isMidi = (extension: string) => extension === 'mid' || extension === 'midi';

function itemOfFile(key: string, name: string, audio: MusicAudioRef, extension: string): StemItem {
  return {
    key,
    name,
    extension,
    isMidi: isMidi(extension),
    url: audio.assetUrl,
    read: () => readMusicAudio(audio),
    store: async () => audio,
  };
}

function itemOfEntry(entry: FileEntry): StemItem {
  const fileName = entry.filename.split('/').pop() ?? '';
  const extension = extensionOf(fileName);
  const read = () => entry.getData(new BlobWriter(mimeTypeForExtension(extension) ?? 'audio/wav'));
  let stored: Promise<MusicAudioRef> | undefined;
  return {
    key: `a-${entry.filename}`,
    name: trackName(fileName),
    extension,
    isMidi: isMidi(extension),
    read,
    store() {
      stored ??= read()
        .then(file => storeMusicFile(file, fileName))
        .then(assetUrl => ({ assetUrl }))
        .catch(error => {
          stored = undefined;
          throw error;
        });
      return stored;
    },
  };
}

const soundExtensions = ['wav', 'mp3', 'flac', 'm4a', 'aac', 'ogg', 'opus', 'aif', 'aiff'];

/** Beside their files, some systems pack others of the same name that hold nothing to hear. */
const isOwnFile = (entry: Entry): entry is FileEntry =>
  !entry.directory && !/(^|\/)(__MACOSX\/|\.)/.test(entry.filename);

/** The tracks in an archive. Only its list is read: a track when it is needed. */
export async function readArchiveItems(
  archive: MusicAudioRef,
  readArchive: typeof readMusicArchive = readMusicArchive,
): Promise<StemItem[]> {
  const entries = await new ZipReader(new BlobReader(await readArchive(archive))).getEntries();
  const items = entries.filter(isOwnFile).map(itemOfEntry);
  const tracks = items.filter(item => item.isMidi || soundExtensions.includes(item.extension));
  if (tracks.every(item => item.isMidi)) throw new Error('压缩包内没有可用的音轨');
  return tracks;
}

/** The tracks that came as files of their own, and the notes. */
export const fileItems = ({ tracks, midi }: Pick<MusicStems, 'tracks' | 'midi'>): StemItem[] => [
  ...tracks.map(({ name, audio }, index) =>
    itemOfFile(`t${index}-${audio.assetUrl}`, trackName(name), audio, songAudioExtension(audio)),
  ),
  ...(midi ? [itemOfFile(`m-${midi.assetUrl}`, 'MIDI', midi, 'mid')] : []),
];
