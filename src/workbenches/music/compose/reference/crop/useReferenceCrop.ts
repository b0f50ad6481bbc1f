/*
 * Keeps track of which song a cut was made from, runs the cutting, and makes the result the
 * reference through `onTake`. The record of the last cut counts only while that cut is still the
 * source; with another source, that song is the base. A counter ties each running cut to the
 * dialog that asked for it, so late results are dropped.
 */
import { useRef, useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { cropMusicAudio } from '../../../media/musicFiles';
import { formatSongTime } from '../../../model/labels';
import type { MusicAudioRef, MusicWork } from '../../../model/musicWork';
import { externalSong, externalSongId } from '../../../model/sources';
import { type CropRange, isSameCrop, isWholeSong } from './cropRange';

/** A cut as the song that it is for the remix. The words belong to the whole song. */
function croppedSong(base: MusicWork, audio: MusicAudioRef, { start, end }: CropRange): MusicWork {
  const now = Date.now();
  // Of the descriptive fields, just these go over to the cut; `bpm` is left out when it isn't
  // known.
  const { title, instrumental, cover, bpm } = base;
  return externalSong(
    externalSongId(`crop:${base.id}`, now),
    now,
    { title, instrumental, lyrics: '', audio, durationSec: end - start, ...(bpm != null && { bpm }) },
    cover,
  );
}

function cropObstacle(song: MusicWork | undefined): string | undefined {
  if (!song?.audio) return '参考音乐没有可裁剪的音频';
  // A length of 0 counts as unknown too.
  return song.durationSec ? undefined : '还不知道参考音乐的时长，暂不能裁剪';
}

interface CropOptions {
  source: MusicWork | undefined;
  /** Makes a song the reference. */
  onTake(song: MusicWork): void;
}

/** Cuts a stretch out of the reference, and brings the whole song back. */
export function useReferenceCrop({ source, onTake }: CropOptions) {
  const [record, setRecord] = useState<{ id: string; base: MusicWork; range: CropRange }>();
  const [isOpen, setOpen] = useState(false);
  const [isBusy, setBusy] = useState(false);
  // A ref, because a running cut must read the newest number, not the one of the render it began
  // in.
  const newest = useRef(0);
  // A record isn't cleared when the user picks another song; the differing id makes it void.
  const current = record && record.id === source?.id ? record : undefined;
  // A second cut starts from the whole song again, so ranges are always in its seconds: 20–50
  // after 10–40 isn't a cut of a cut.
  const base = current?.base ?? source;

  function close() {
    // The piece that is being cut isn't wanted any more.
    newest.current++;
    setBusy(false);
    setOpen(false);
  }

  function restore() {
    if (!current) return;
    onTake(current.base);
    setRecord(undefined);
    close();
    toast.success('已恢复使用整首参考音乐');
  }

  async function confirm(range: CropRange) {
    if (!base?.audio || !base.durationSec) return;
    // Taking everything needs no cutting: it undoes a cut, or just closes when there is none.
    if (isWholeSong(range, base.durationSec)) return current ? restore() : close();
    if (isSameCrop(range, current?.range)) return close();
    // If this is turn 3 and the dialog is closed, the counter goes to 4 and the answer to turn 3
    // is ignored.
    const turn = ++newest.current;
    setBusy(true);
    try {
      const audio = await cropMusicAudio(base.audio, range);
      if (turn !== newest.current) return;
      const song = croppedSong(base, audio, range);
      // The record takes the id of the very song handed to `onTake`; once that song is the source,
      // the two match and the range shows.
      setRecord({ id: song.id, base, range });
      onTake(song);
      close();
      toast.success(`已截取 ${formatSongTime(range.start)}–${formatSongTime(range.end)} 作为参考音乐`);
    } catch (error) {
      // A failure after closing stays silent, and must not clear the busy state of a newer cut.
      if (turn !== newest.current) return;
      setBusy(false);
      toast.failure('截取失败', error);
    }
  }

  return {
    /** The uncut song. */
    base,
    range: current?.range,
    blocked: cropObstacle(base),
    isOpen,
    isBusy,
    show: () => setOpen(true),
    close,
    confirm,
    restore,
  };
}

export type ReferenceCrop = ReturnType<typeof useReferenceCrop>;
