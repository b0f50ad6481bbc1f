import { useEffect, useEffectEvent, useRef } from 'react';
import { toast } from '@/kit/dialogs/toast';
import type { MusicWork } from '../model/musicWork';
import { findRemixSource, isExternalSongId } from '../model/sources';
import type { Prefill } from '../state/musicWorkbench';
import { draftFromRecord, draftFromSource, missingPart } from './draft/prefill';
import type { SongDraft } from './draft/songDraft';

interface PrefillOptions {
  prefill: Prefill | null;
  songs: readonly MusicWork[];
  /** Takes a reference that the library doesn't hold. The song remembers enough of it. */
  onExternalSource(source: MusicWork): void;
  onSourceGone(): void;
  onFill(fill: (draft: SongDraft) => Partial<SongDraft>): void;
}

/** Fills the draft when the wall asks for it, once for each time. */
export function usePrefill({ prefill, songs, onExternalSource, onSourceGone, onFill }: PrefillOptions): void {
  const handled = useRef(prefill?.nonce ?? 0);

  function fillFromRecord(record: MusicWork) {
    const source = record.remix && findRemixSource(record.remix, id => songs.find(song => song.id === id));
    if (source && isExternalSongId(source.id)) onExternalSource(source);
    if (record.remix && !source) onSourceGone();
    onFill(() => draftFromRecord(record, source));
    const missing = missingPart(record, source);
    toast.info(missing ? `已将参数填回作曲区；「${missing}」暂不可用，已移除` : '已将参数填回作曲区');
  }

  const fill = useEffectEvent((request: Prefill) => {
    if (request.nonce <= handled.current) return;
    handled.current = request.nonce;
    if ('record' in request) return fillFromRecord(request.record);
    const source = songs.find(({ id }) => id === request.sourceId);
    if (source?.status !== 'done') return;
    onFill(draft => draftFromSource(source, draft));
    toast.info('已填入原曲的描述、风格与歌词');
  });
  useEffect(() => {
    if (prefill) fill(prefill);
  }, [prefill]);
}
