import { resetWithAccount } from '@/account/accountChange';
import { toast } from '@/kit/dialogs/toast';
import { probeMediaSeconds } from '@/models/media/probes';
import { readAccountId } from '@/platform/identity';
import { getSpeechDB, storePersistence } from '@/storage/collections/databases';
import { createSpeechDocument, useSpeechDocument } from '../../stores/speechDocument';
import type { RecordedSample } from './useVoiceRecorder';

/** The voice that is going to be cloned. */
export interface CloneSource {
  blob: Blob;
  fileName: string;
  /** Seconds; 0 until they are known. */
  duration: number;
  origin: 'record' | 'upload';
}

/** What the user has prepared for the next clone. All clone pages share it. */
export const cloneDocument = createSpeechDocument({
  page: 'voice-clone',
  initial: () => ({
    engine: 'qwen' as 'qwen' | 'seed-audio',
    source: null as CloneSource | null,
    language: 'zh',
    denoise: false,
    agreed: false,
    /** The cloned voice that is looked at in place of the form. */
    shownVoice: null as string | null,
    /** The text that the shown voice is to say. */
    previewText: '',
  }),
  fields: {},
});

/** Each account's recording that isn't cloned yet. A file can be chosen once more, but nobody says the same twice. */
const recordings = storePersistence<CloneSource & { id: string }>(getSpeechDB, 'recordings');

async function bringBack() {
  const found = await recordings?.load(readAccountId()).catch(() => undefined);
  if (found?.id === readAccountId() && !cloneDocument.read().source) cloneDocument.change({ source: found });
}
void bringBack();
resetWithAccount(() => void bringBack());

export const forgetRecording = () => recordings?.remove(readAccountId()).catch(() => {});

/** Answers when the disk has it. */
const keepRecording = async (sample: RecordedSample) =>
  recordings?.put({ ...sample, origin: 'record', id: readAccountId() });

function setSource(source: CloneSource | null) {
  cloneDocument.change({ source });
  if (source?.origin !== 'record') return void forgetRecording();
  keepRecording(source).catch(() => toast.warning('录音未能保存到本机，关闭窗口后会丢失'));
}

async function setUploaded(file: File): Promise<void> {
  const source: CloneSource = { blob: file, fileName: file.name, duration: 0, origin: 'upload' };
  setSource(source);
  const url = URL.createObjectURL(file);
  const duration = (await probeMediaSeconds(url, 'audio')) ?? 0;
  URL.revokeObjectURL(url);
  // Another sample may have come meanwhile.
  if (cloneDocument.read().source === source) setSource({ ...source, duration });
}

export const useCloneSource = () => ({
  source: useSpeechDocument(cloneDocument, ({ source }) => source),
  keepRecording,
  setRecorded: (sample: RecordedSample) => setSource({ ...sample, origin: 'record' }),
  setUploaded: (file: File) => void setUploaded(file),
  clear: () => setSource(null),
});
