/*
 * Checks step by step whether a generated film can carry the sound of its source, then joins the
 * two without encoding the pictures again. Both addresses must lead to local files, a place for
 * the result must exist, the source must have sound and the film must be long enough. Each refusal
 * carries a code, by which the caller can tell the cases apart.
 */
import type { HostApi } from '@/common/bridge/api';
import { errorMessage } from '@/common/errors';
import { readSeconds } from '@/common/mediaDescription';
import { fastStart, localInput, outputAs, RunTimeout } from '../ffmpeg';
import { JobFailure, type MediaTools, outputPath, writeOutput } from '../jobFiles';

const probeLimitMs = 30_000;
const muxLimitMs = 300_000;
/** The longest film that the video model makes at once, in seconds. */
const longestGeneration = 15;
/** Seconds by which a generated film may be shorter: its pictures never end exactly with the sound. */
const tolerance = 0.5;

const fail = (code: string, message: string): never => {
  throw new JobFailure(message, { code });
};

const shown = (seconds: number) => String(Math.round(seconds * 10) / 10);

/**
 * Lets the film pass if either length is unknown. For a source of 5 s, 4.5 s is enough and 4.4 s
 * is refused.
 */
function checkLength(source: number | undefined, generated: number | undefined) {
  if (!source || !generated || generated + tolerance >= source) return;
  fail(
    'VIDEO_TOO_SHORT',
    source > longestGeneration + tolerance
      ? `原视频约 ${shown(source)} 秒，超过单次生成上限 ${longestGeneration} 秒，` +
          `生成的视频（${shown(generated)} 秒）装不下完整原音轨，无法保留原音轨。`
      : `生成的视频（${shown(generated)} 秒）比原视频（${shown(source)} 秒）短，保留原音轨会截掉声音；` +
          `请把生成时长设为不少于 ${Math.ceil(source)} 秒后重新生成。`,
  );
}

/** Makes a film of a generated one's pictures and the sound of the film that it was made from. */
export async function muxSourceAudio(
  tools: MediaTools,
  { videoUrl, sourceUrl, output }: Parameters<HostApi['promptReverseMuxSourceAudio']>[0],
): Promise<{ path: string }> {
  const { ffmpeg, storage } = tools;
  const [video, source] = await Promise.all(
    [videoUrl, sourceUrl].map(address => storage.resolveLocalMediaPath(address)),
  );
  // The return is what tells the compiler that both paths are set from here on.
  if (!video || !source)
    return fail('NOT_LOCAL', '视频还没保存到本地：请先在视频节点上右键「保存到本地」后再试。');
  let path = '';
  try {
    path = await outputPath(tools, output?.rootPath, 'videos', output?.filename);
  } catch (error) {
    fail('NO_STORAGE', errorMessage(error));
  }
  const probe = (file: string) =>
    ffmpeg
      .describe(file, probeLimitMs)
      .catch(error =>
        fail(
          'FFMPEG_FAILED',
          error instanceof RunTimeout ? '读取视频信息超时' : `合成失败：${errorMessage(error)}`,
        ),
      );
  // The source is described first, so missing sound is reported before anything about the
  // generated film.
  const description = await probe(source);
  const codec = /Audio: (\w+)/.exec(description)?.[1];
  if (!codec) fail('NO_SOURCE_AUDIO', '原视频没有音轨，无法保留原音轨。');
  checkLength(readSeconds(description), readSeconds(await probe(video)));

  // AAC goes into the MP4 as it is; other sound is encoded once.
  const sound = codec === 'aac' ? ['-c:a', 'copy'] : ['-c:a', 'aac', '-b:a', '192k'];
  // Nothing cuts to the shorter stream: 6 s of pictures with 5 s of sound stay 6 s.
  const args = [
    ...[...localInput(video), ...localInput(source), '-map', '0:V:0', '-map', '1:a:0'],
    ...['-c:v', 'copy', ...sound, ...fastStart],
  ];
  await writeOutput(path, part =>
    ffmpeg.run([...args, ...outputAs('mp4', part)], { timeoutMs: muxLimitMs }),
  ).catch(error => fail('FFMPEG_FAILED', `合成失败：${errorMessage(error).trim().split('\n').pop()}`));
  return { path };
}
