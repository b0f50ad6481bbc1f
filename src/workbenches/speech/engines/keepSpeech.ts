import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { OrderKind, OrderPayment } from '@/orders/records';
import type { OrderRun } from '@/orders/run';
import { wishOf } from '@/orders/wishOf';
import { readAccountId } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { platformMedia } from '@/storage/media/platformMedia';
import { audioManager } from '@/storage/services';
import { resolveStorageRoot } from '@/storage/storageRoot';
import type { TtsHistoryEntry } from '../records';
import type { SpeechResult } from '../stores/speechRun';
import { ttsHistoryStore } from '../stores/ttsHistory';

const log = createLog('seed-audio');

/** A speech as its engine has answered it, and all that its entry in the history says. */
interface MadeSpeech<Result extends SpeechResult = SpeechResult> {
  /** The result's address is the maker's link, which lapses, or the sound itself. */
  result: Result;
  entry: Omit<TtsHistoryEntry, 'audioUrl'>;
  file: {
    filename: string;
    /** Written beside the file below the storage root, to tell of the speech. */
    metadata?: Record<string, unknown>;
  };
}

async function store(
  audioUrl: string,
  { filename, metadata }: MadeSpeech['file'],
): Promise<Pick<TtsHistoryEntry, 'audioUrl' | 'localCopy'>> {
  if (!metadata) {
    const stored = await persistLibraryMedia(audioUrl, 'audio');
    return { audioUrl: stored, localCopy: await writeReadableCopy(stored, filename) };
  }
  const saved = await audioManager.saveAudioAssetWithMetadata(audioUrl, filename, metadata);
  return { audioUrl: saved.assetUrl, localCopy: saved.filePath };
}

/** The file below the storage root that the user can find by its name. The speech has its sound without it. */
async function writeReadableCopy(audioUrl: string, filename: string): Promise<string | undefined> {
  const { saveAudio } = platformMedia();
  if (platformHost.kind === 'web' || !saveAudio) return undefined;
  try {
    const rootPath = await resolveStorageRoot({ ensureDefault: true });
    const answer = await saveAudio({ projectId: 'tts', filename, rootPath, audioUrl });
    if (answer.success) return answer.path;
    log.warn('另存到 audios/ 失败（不影响本次生成）', answer.error);
  } catch (failure) {
    log.warn('另存到 audios/ 失败（不影响本次生成）', failure);
  }
  return undefined;
}

/**
 * A speech of any engine. Storing it and noting it in the history belong to bringing it home: so it is found there also
 * when the studio was closed over it.
 */
export const speechOrder: OrderKind<never, MadeSpeech, SpeechResult> = {
  name: 'speech.sound',
  async keep({ result, entry, file }) {
    const stored = await store(result.audioUrl, file);
    await ttsHistoryStore.add({ ...entry, ...stored }).catch(failure => {
      log.error('配音记录保存失败', failure);
      toast.warning('配音已生成，但未能记入历史');
    });
    return { ...result, audioUrl: stored.audioUrl };
  },
};

type AnsweredSpeech<Result extends SpeechResult> = Omit<MadeSpeech<Result>, 'entry'> & {
  entry: Omit<MadeSpeech['entry'], 'id' | 'createdAt' | 'accountId'>;
};

/** Pays for a speech, unless the same was ordered before and hasn't come yet. */
export const orderSpeech = <Result extends SpeechResult>(
  orders: OrderRun,
  wish: unknown,
  make: (payment: OrderPayment<never>) => Promise<AnsweredSpeech<Result>>,
): Promise<Result> =>
  orders.order(speechOrder, {
    wish: wishOf(wish),
    async send(payment) {
      // The speech belongs to the account that has ordered it, also if another is logged in when the answer comes.
      const head = {
        id: crypto.randomUUID(),
        createdAt: Date.now(),
        accountId: readAccountId() || undefined,
      };
      const { entry, ...answer } = await make(payment);
      return { ...answer, entry: { ...head, ...entry } };
    },
  }) as Promise<Result>;

/** "2026-05-01T10-20-30" */
export const fileTime = () => new Date().toISOString().slice(0, 19).replaceAll(':', '-');
