import { Suspense, useEffect, useRef, useState } from 'react';
import { onWindowEvent, type WindowEvents } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import { latePart } from '@/kit/late/latePart';
import type { SubmissionKind } from '@/market/publish/submission';
import { readMktSubmission } from '@/market/publish/submissionState';
import type { PublishedWork } from '@/market/publish/useSubmission';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { buildVoiceNameMap, publicVoices, voiceLabelOf } from '../history/voiceNames';
import type { TtsHistoryEntry } from '../records';
import { ttsHistoryStore } from '../stores/ttsHistory';
import { plazaWorkOf } from './plazaAudio';
import '../events';

const PublishWorkDialog = latePart(
  async () => (await import('@/market/publish/PublishDialog')).PublishWorkDialog,
);

interface Offer {
  kind: SubmissionKind;
  work: PublishedWork;
}

async function prepare(entry: TtsHistoryEntry): Promise<PublishedWork> {
  const audio = await persistLibraryMedia(entry.audioUrl, 'audio');
  const names = buildVoiceNameMap();
  const known = new Set(publicVoices().flatMap(({ id, name }) => [id, name]));
  return {
    ...plazaWorkOf(entry, audio, {
      voiceLabel: id => voiceLabelOf(id, names),
      isPublicVoice: voice => known.has(voice),
    }),
    place: `speech/${entry.id}`,
    earlier: readMktSubmission(entry.mktSubmission),
    onSubmitted: mktSubmission => void ttsHistoryStore.patch(entry.id, { mktSubmission }),
  };
}

/** Opens the plaza's dialog for a speech of the history. */
export function PlazaPublishHost() {
  const [offer, setOffer] = useState<Offer>();
  const isBusy = useRef(false);
  useEffect(() => {
    async function publish({ kind, entryId, audioUrl = '' }: WindowEvents['tts-plaza-publish']) {
      if (isBusy.current) return;
      const entry = entryId ? ttsHistoryStore.get(entryId) : ttsHistoryStore.findByAudio(audioUrl);
      if (!entry?.audioUrl) {
        toast.error('未找到这条音频的生成记录，无法发布到创作广场。请从「历史」中选择该条目后重试。');
        return;
      }
      isBusy.current = true;
      try {
        setOffer({ kind, work: await prepare(entry) });
      } catch {
        toast.error('读取音频失败，该条音频可能已过期，无法发布到创作广场。请重新生成后再试。');
      }
      isBusy.current = false;
    }
    return onWindowEvent('tts-plaza-publish', request => void publish(request));
  }, []);
  return (
    offer && (
      <Suspense>
        <PublishWorkDialog {...offer} onClose={() => setOffer(undefined)} />
      </Suspense>
    )
  );
}
