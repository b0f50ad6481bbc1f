import { extensionOf } from '@/common/mediaTypes';
import { denoiseVoiceSample, toMonoWav } from '../sample/cleanSample';
import type { CloneSource } from '../sample/cloneSource';
import { maxRecordingSeconds } from '../sample/useVoiceRecorder';

const extensions = ['wav', 'mp3', 'm4a'];
export const acceptedSamples = '.wav,.mp3,.m4a,audio/wav,audio/mpeg,audio/mp4';

const mostFileBytes = 8 * 1024 * 1024;

/** What is wrong with a file that is to be cloned. */
export function checkSampleFile({ name, size }: Pick<File, 'name' | 'size'>): string | undefined {
  if (!extensions.includes(extensionOf(name))) return '仅支持 wav、mp3、m4a 格式的音频文件';
  if (size >= mostFileBytes) return '音频文件不能超过 8 MB，请压缩或截取后重新选择';
  return size > 0 ? undefined : '音频文件是空的，请换一个文件';
}

/** The sample as it is sent. */
export async function prepareSample(
  { blob, duration }: Pick<CloneSource, 'blob' | 'duration'>,
  denoise: boolean,
): Promise<Blob> {
  if (duration > maxRecordingSeconds) {
    throw new Error(`音频不能超过 ${maxRecordingSeconds} 秒，请截取后重新选择`);
  }
  // The services take one channel at a high rate only, whatever the file was.
  return denoise ? denoiseVoiceSample(blob) : toMonoWav(blob);
}

/** A name for the service, which takes few characters. The time keeps it from being taken already. */
export function preferredNameOf(fileName: string, now: number): string {
  const name = fileName
    .replace(/\.[^.]*$/, '')
    .replace(/\W/g, '_')
    .toLowerCase()
    .replace(/^_+/, '');
  return `${(name || 'voice').slice(0, 11)}_${String(now).slice(-4)}`;
}
