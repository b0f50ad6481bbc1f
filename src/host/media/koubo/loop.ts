import { stat } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { isAssetReference } from '@/common/assetUrl';
import type { LoopRequest } from '@/common/bridge/mediaOpsApi';
import { readRotation, readSeconds } from '@/common/mediaDescription';
import type { Caller } from '../../channels';
import { shownColours } from '../colours';
import { evenSize, fastStart, localInput, outputAs } from '../ffmpeg';
import { type MediaTools, makeWorkFolder, removeWorkFolder } from '../jobFiles';

/** Seconds that one lip-sync takes. */
const longestSegment = 58;
const longestCut = 59;
const megabyte = 1024 * 1024;
/** The largest file that the lip-sync service takes. */
const largestFile = 100 * megabyte;
/** A file of fewer bytes holds no picture. */
const smallestFile = 1024;
/** Seconds by which the loop may fall short: a frame at each seam. */
const tolerance = 0.5;

interface LoopPlan {
  /** Where the loop ends. */
  endSec: number;
  /** It ends within a repetition, which needs encoding. */
  isCut: boolean;
}

export function planLoop(sourceSec: number, targetSec: number): LoopPlan {
  if (!(sourceSec > 0) || !(targetSec > 0)) throw new Error('铺长需要出镜视频与配音的实测时长，缺一不可');
  if (targetSec > longestSegment)
    throw new Error(`铺长目标 ${targetSec} 秒超过单段上限 ${longestSegment} 秒`);
  const endSec = Math.ceil(targetSec / sourceSec) * sourceSec;
  return endSec <= longestSegment
    ? { endSec, isCut: false }
    : { endSec: Math.min(longestCut, targetSec + 1), isCut: true };
}

/**
 * A film that can't be copied into the loop as it is: a phone's, which lies on its side, one with odd sides, or one that
 * the lip-sync service doesn't read.
 */
function needsEncoding(description: string): boolean {
  const [stream = '', ...sides] = /^.*\bVideo:.*?\b(\d{2,5})x(\d{2,5})\b.*$/m.exec(description) ?? [];
  const isPlain = /Video: h264.*yuvj?420p\b/.test(stream) && sides.every(side => Number(side) % 2 === 0);
  return !isPlain || readRotation(description) !== 0;
}

async function checkLoop({ ffmpeg }: MediaTools, path: string, targetSec: number): Promise<void> {
  const size = await stat(path).then(
    file => file.size,
    () => undefined,
  );
  if (size === undefined) throw new Error('铺长结束但没有产出文件。请检查出镜视频是否能正常播放。');
  if (size < smallestFile)
    throw new Error(`铺长结束但产物是空的（${size} 字节）。多半是出镜视频读不出画面，请换一段素材。`);
  if (size > largestFile) {
    const shown = Math.ceil((size / megabyte) * 10) / 10;
    const most = largestFile / megabyte;
    throw new Error(
      `铺长后的视频有 ${shown}MB，超过了 ${most}MB 的上限。请换一段清晰度或体积小一些的出镜视频。`,
    );
  }
  const seconds = readSeconds(await ffmpeg.describe(path));
  if (seconds !== undefined && seconds < targetSec - tolerance) {
    throw new Error(
      `铺长后的视频只有 ${seconds.toFixed(1)} 秒，短于这一段配音的 ${targetSec.toFixed(1)} 秒。` +
        '请换一段能正常读取的出镜视频重试。',
    );
  }
}

/** The answered file lies in the jobs' folder until the page has taken it, and goes with the page at the latest. */
export async function loopKouboVideo(
  tools: MediaTools,
  request: LoopRequest,
  caller: Pick<Caller, 'onGone'>,
): Promise<{ outputPath: string }> {
  const { inputPath, sourceSec, targetSec } = request ?? {};
  if (typeof inputPath !== 'string' || !inputPath || ![sourceSec, targetSec].every(Number.isFinite))
    throw new Error('铺长请求缺少出镜视频路径或时长，无法继续');
  if (!isAbsolute(inputPath) && !isAssetReference(inputPath))
    throw new Error(`出镜视频路径必须是绝对路径：${inputPath}`);
  const source = await tools.storage.resolveLocalMediaPath(inputPath);
  if (!source) throw new Error(`出镜视频不存在：${inputPath}`);
  const { endSec, isCut } = planLoop(sourceSec, targetSec);
  const colours =
    isCut || needsEncoding(await tools.ffmpeg.describe(source))
      ? await shownColours(tools.ffmpeg, source)
      : undefined;

  const folder = await makeWorkFolder(tools, 'koubo-loop');
  const outputPath = join(folder, 'looped.mp4');
  try {
    await tools.ffmpeg.run([
      // A film's picture may be shorter than the film, so its repetitions aren't counted.
      ...['-stream_loop', '-1'],
      ...localInput(source),
      // The lip-sync service wants a sound in the film, and speaks over it.
      ...['-f', 'lavfi', '-i', 'anullsrc=channel_layout=mono:sample_rate=44100'],
      ...['-map', '0:v:0', '-map', '1:a:0'],
      ...(colours
        ? [
            ...['-vf', [...colours, evenSize].join(',')],
            ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '20', '-pix_fmt', 'yuv420p'],
          ]
        : ['-c:v', 'copy']),
      ...['-c:a', 'aac'],
      ...['-t', String(endSec)],
      ...fastStart,
      ...outputAs('mp4', outputPath),
    ]);
    await checkLoop(tools, outputPath, targetSec);
  } catch (error) {
    await removeWorkFolder(folder);
    throw error;
  }
  caller.onGone(() => void removeWorkFolder(folder));
  return { outputPath };
}
