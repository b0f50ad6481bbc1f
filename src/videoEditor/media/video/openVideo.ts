/*
 * Opens a file, finds its main video track and checks that it can be decoded. The colour settings
 * are put in place last, before a caller builds a sink on the track. On success the input belongs
 * to the caller, who has to dispose of it.
 */
import type { Input, InputVideoTrack } from 'mediabunny';
import { openMediaInput } from '../mediaInput';
import { assumeColours } from './assumeColours';

export interface OpenVideo {
  input: Input;
  track: InputVideoTrack;
}

/** A file's picture, ready to be decoded. Every refusal is worded for the user. */
export async function openVideo(file: Blob): Promise<OpenVideo> {
  const input = await openMediaInput(file);
  try {
    const track = await input.getPrimaryVideoTrack().catch(cause => {
      throw new Error('视频文件无法读取', { cause });
    });
    if (!track) throw new Error('未找到视频轨道');
    if (!(await track.canDecode())) throw new Error('视频编码格式不支持解码');
    await assumeColours(track);
    return { input, track };
  } catch (error) {
    // After a failure no caller holds the input, so it is closed here.
    input.dispose();
    throw error;
  }
}
