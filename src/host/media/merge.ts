import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { mergeLimits } from '@/common/bridge/mediaOpsApi';
import { errorMessage } from '@/common/errors';
import { bytesFromPayload } from '../bytesFromPayload';
import { fastStart, isNoAudioError, localInput, outputAs } from './ffmpeg';
import { inWorkFolder, type MediaTools, runToBytes, writeInput } from './jobFiles';

interface MediaSpec {
  width: number;
  height: number;
  fps: number;
}

const fallback = {
  spec: { width: 1280, height: 720, fps: 30 },
  warning: '未能读取第一段视频的规格，已按 1280×720、30 fps 合并',
};

const megabytes = (bytes: number) => `${bytes / 1024 / 1024} MB`;

/** The size as it is shown: phones store upright videos lying, with a note to turn them. */
export function parseMergeProbe(text: string): MediaSpec {
  const [stream, ...size] = /^.*\bVideo:.*?\b(\d{2,5})x(\d{2,5})\b.*$/m.exec(text) ?? [];
  if (!stream) throw new Error('未找到视频流');
  const [width = 0, height = 0] = size.map(Number);
  const fps = Number(/([\d.]+)\s+fps/i.exec(stream)?.[1]);
  if (!fps) throw new Error('视频流缺少分辨率或帧率');
  const turn = Number(/(?:rotate\s*:|rotation of)\s*(-?[\d.]+)/i.exec(text)?.[1] ?? 0);
  return Math.abs((Math.abs(turn) % 180) - 90) < 0.5
    ? { width: height, height: width, fps }
    : { width, height, fps };
}

function checkOutputSpec({ width, height, fps }: MediaSpec, lead = ''): void {
  const { maxWidth, maxHeight, maxPixels, maxFps } = mergeLimits;
  if (width < 2 || height < 2) throw new Error(`${lead}视频输出规格无效`);
  if (width > maxWidth || height > maxHeight || width * height > maxPixels || fps > maxFps) {
    throw new Error(
      `${lead}视频输出规格超过安全上限（最大 ${maxWidth}×${maxHeight}、${maxPixels} 像素、${maxFps} fps）`,
    );
  }
}

function checkClips(videoData: unknown): Buffer[] {
  if (!Array.isArray(videoData) || videoData.length < 2) throw new Error('至少需要两个视频片段');
  const clips = videoData.map(bytesFromPayload).filter((bytes): bytes is Buffer => Boolean(bytes?.length));
  const { maxClips, maxTotalBytes } = mergeLimits;
  if (clips.length < videoData.length) throw new Error('视频片段不能为空');
  if (clips.length > maxClips) throw new Error(`最多支持 ${maxClips} 段视频`);
  if (clips.reduce((sum, { length }) => sum + length, 0) > maxTotalBytes)
    throw new Error(`视频总大小不能超过 ${megabytes(maxTotalBytes)}`);
  return clips;
}

/** Clips can be joined without another encoding only when their streams are alike; one without sound gets silence. */
async function normalizeClip(
  { ffmpeg }: MediaTools,
  input: string,
  output: string,
  { fps, ...spec }: MediaSpec,
) {
  const size = [spec.width, spec.height].map(side => side - (side % 2)).join(':');
  const filter = `scale=${size}:force_original_aspect_ratio=decrease,pad=${size}:-1:-1,fps=${fps},setsar=1,format=yuv420p`;
  const encoding = [
    '-vf',
    filter,
    '-c:v',
    'libx264',
    '-preset',
    'veryfast',
    '-crf',
    '20',
    '-c:a',
    'aac',
    '-ar',
    '48000',
    '-ac',
    '2',
  ];
  const run = (...sound: string[]) =>
    ffmpeg.run([...localInput(input), ...sound, ...encoding, ...outputAs('mp4', output)]);
  await run('-map', '0:v:0', '-map', '0:a:0').catch(error => {
    if (!isNoAudioError(errorMessage(error))) throw error;
    return run(
      '-f',
      'lavfi',
      '-i',
      'anullsrc=channel_layout=stereo:sample_rate=48000',
      '-map',
      '0:v:0',
      '-map',
      '1:a:0',
      '-shortest',
    );
  });
}

export function mergeVideos(tools: MediaTools, videoData: unknown) {
  const clips = checkClips(videoData);
  const probe = async (path: string) => parseMergeProbe(await tools.ffmpeg.describe(path));
  return inWorkFolder(tools, async folder => {
    const inputs = await Promise.all(
      clips.map((clip, place) => writeInput(join(folder, `input-${place}.bin`), clip)),
    );
    const [first = '', ...others] = inputs;
    const { spec, warning } = await probe(first).then(
      spec => ({ spec, warning: undefined }),
      () => fallback,
    );
    checkOutputSpec(spec);
    for (const [place, input] of others.entries()) {
      const name = `第 ${place + 2} 段`;
      checkOutputSpec(
        await probe(input).catch(error =>
          Promise.reject(new Error(`无法验证${name}视频规格：${errorMessage(error)}`)),
        ),
        name,
      );
    }

    const nameOf = (place: number) => `normalized-${place}.mp4`;
    for (const [place, input] of inputs.entries())
      await normalizeClip(tools, input, join(folder, nameOf(place)), spec);
    // Names beside the list need no quoting, whatever the folder is called.
    const list = join(folder, 'concat.txt');
    await writeFile(list, inputs.map((_, place) => `file '${nameOf(place)}'\n`).join(''));
    const outputData = await runToBytes(
      tools,
      folder,
      ['-f', 'concat', '-i', `file:${list}`, '-c', 'copy', ...fastStart],
      'mp4',
    );
    if (outputData.length > mergeLimits.maxOutputBytes)
      throw new Error(`合并后的视频超过 ${megabytes(mergeLimits.maxOutputBytes)}，请减少片段`);
    return { outputData, warning };
  });
}
