import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type MergeClip, type MergeRequest, mergeLimits } from '@/common/bridge/mediaOpsApi';
import { errorMessage, failedAt } from '@/common/errors';
import { type MediaSpec, parseMergeProbe } from '@/common/mediaDescription';
import { bytesFromPayload } from '../bytesFromPayload';
import { asStereo } from './channels';
import { colourTags, filmColours, shownColours } from './colours';
import { fastStart, fromStart, isNoAudioError, localInput, outputAs, squarePixels } from './ffmpeg';
import { inputFiles, inWorkFolder, type MediaTools, positive, runToPathOrBytes } from './jobFiles';

const fallback = {
  spec: { width: 1280, height: 720, fps: 30 },
  warning: '未能读取第一段视频的规格，已按 1280×720、30 fps 合并',
};

const megabytes = (bytes: number) => `${bytes / 1024 / 1024} MB`;

function checkOutputSpec({ width, height, fps }: MediaSpec, lead = ''): void {
  const { maxWidth, maxHeight, maxPixels, maxFps } = mergeLimits;
  if (width < 2 || height < 2) throw new Error(`${lead}视频输出规格无效`);
  if (width > maxWidth || height > maxHeight || width * height > maxPixels || fps > maxFps + 0.5) {
    throw new Error(
      `${lead}视频输出规格超过安全上限（最大 ${maxWidth}×${maxHeight}、${maxPixels} 像素、${maxFps} fps）`,
    );
  }
}

/** The clips to join. Bytes from the page are limited; files on the disk aren't, when the result goes there too. */
function clipsOf({ videoData, clips, sound, output }: MergeRequest): MergeClip[] {
  const list: MergeClip[] =
    clips ?? (Array.isArray(videoData) ? videoData.map(bytes => ({ videoData: bytes })) : []);
  // A single clip may still get another sound or length.
  if (!Array.isArray(list) || list.length < (sound || list[0]?.until ? 1 : 2))
    throw new Error('至少需要两个视频片段');
  const { maxClips, maxTotalBytes } = mergeLimits;
  const sizes = list.map(clip =>
    clip.videoData == null ? undefined : bytesFromPayload(clip.videoData)?.length,
  );
  if (list.some((clip, place) => !clip.videoUrl && !sizes[place])) throw new Error('视频片段不能为空');
  if (output) return list;
  if (list.length > maxClips) throw new Error(`最多支持 ${maxClips} 段视频`);
  if (sizes.reduce<number>((sum, size = 0) => sum + size, 0) > maxTotalBytes)
    throw new Error(`视频总大小不能超过 ${megabytes(maxTotalBytes)}`);
  return list;
}

/** 29.97 and its like are rounded: such films run a thousandth slower than a whole number. */
function exactRate(fps: number): string {
  const slowed = (Math.round(fps) * 1000) / 1001;
  return Math.abs(fps - slowed) < 0.006 ? `${Math.round(fps) * 1000}/1001` : String(fps);
}

interface NormalClip {
  spec: MediaSpec;
  frames: number | undefined;
  /** The clip's own sound is left out, because another comes later. */
  isSilent: boolean;
}

const silence = ['-f', 'lavfi', '-i', 'anullsrc=channel_layout=stereo:sample_rate=48000'];

/** Clips can be joined without another encoding only when their streams are alike; one without sound gets silence. */
async function normalizeClip({ ffmpeg }: MediaTools, input: string, output: string, clip: NormalClip) {
  const { spec, frames, isSilent } = clip;
  const size = [spec.width, spec.height].map(side => side - (side % 2)).join(':');
  const filters = [
    squarePixels,
    `scale=${size}:force_original_aspect_ratio=decrease`,
    ...(await shownColours(ffmpeg, input)),
    // A joined film is played with the colours that its first clip names.
    `scale=${filmColours}`,
    `pad=${size}:-1:-1`,
    `fps=${exactRate(spec.fps)}`,
    ...(frames ? ['tpad=stop=-1:stop_mode=clone'] : []),
    'setsar=1',
    'format=yuv420p',
  ];
  const picture = [
    '-vf',
    filters.join(','),
    '-c:v',
    'libx264',
    '-preset',
    'veryfast',
    '-crf',
    '20',
    ...colourTags,
  ];
  const length = frames ? ['-frames:v', String(frames)] : [];
  const sound = ['-c:a', 'alac', '-sample_fmt', 's16p', '-ar', '48000'];
  const stereo = await asStereo(ffmpeg, input);
  const soundLength = frames
    ? ['-af', `${stereo},apad`, '-t', (frames / spec.fps).toFixed(6)]
    : ['-af', stereo];
  const run = (...args: string[]) =>
    ffmpeg.run([...localInput(input), ...args, ...picture, ...length, ...outputAs('mp4', output)]);
  if (isSilent) return run('-map', '0:v:0', '-an');
  await run('-map', '0:v:0', '-map', '0:a:0', ...sound, ...soundLength).catch(error => {
    if (!isNoAudioError(errorMessage(error))) throw error;
    return run(...silence, '-map', '0:v:0', '-map', '1:a:0', ...sound, ...soundLength, '-shortest');
  });
}

export async function mergeVideos(tools: MediaTools, request: MergeRequest) {
  const { sound, output } = request;
  const clips = clipsOf(request);
  const probe = async (path: string) => parseMergeProbe(await tools.ffmpeg.describe(path));
  return inWorkFolder(tools, async folder => {
    const files = await inputFiles(tools, folder, [...clips, ...(sound ? [sound] : [])]);
    const inputs = files.slice(0, clips.length);
    const [first = '', ...others] = inputs;
    const { spec: own, warning } = await probe(first).then(
      spec => ({ spec, warning: undefined }),
      () => fallback,
    );
    const spec = { ...own, fps: positive(request.fps) ?? own.fps };
    checkOutputSpec(spec);
    const specs = [own];
    for (const [place, input] of others.entries()) {
      const name = `第 ${place + 2} 段`;
      const own = await probe(input).catch(error =>
        Promise.reject(failedAt(`无法验证${name}视频规格`, error)),
      );
      checkOutputSpec(own, name);
      specs.push(own);
    }
    const isReady = (place: number) =>
      sound && clips[place]?.isCut && JSON.stringify(specs[place]) === JSON.stringify(spec);

    // A piece of a whole gets its sound with the others. Beside one of its own its picture would begin a little late.
    const isSilent = sound !== undefined || clips[0]?.from !== undefined;
    const nameOf = (place: number) => `normalized-${place}.mp4`;
    let begun = Math.round((positive(clips[0]?.from) ?? 0) * spec.fps);
    for (const [place, input] of inputs.entries()) {
      const ended = Math.round((positive(clips[place]?.until) ?? 0) * spec.fps);
      const frames = positive(ended - begun);
      begun = ended;
      const output = join(folder, nameOf(place));
      if (isReady(place)) {
        const picture = ['-map', '0:v:0', '-c', 'copy'];
        await tools.ffmpeg.run([...localInput(input), ...picture, ...outputAs('mp4', output)]);
      } else await normalizeClip(tools, input, output, { spec, frames, isSilent });
    }
    // Names beside the list need no quoting, whatever the folder is called.
    const list = join(folder, 'concat.txt');
    await writeFile(list, inputs.map((_, place) => `file '${nameOf(place)}'\n`).join(''));
    const voice = files[clips.length];
    // As much for each channel: a voice alone that is given more takes several times as long.
    const soundRate = voice && / mono\b/.test(await tools.ffmpeg.describe(voice)) ? '96k' : '192k';
    const args = [
      ...['-f', 'concat', '-i', `file:${list}`],
      ...(voice
        ? [
            ...localInput(voice),
            '-map',
            '0:v',
            '-map',
            '1:a:0',
            ...fromStart,
            '-c:a',
            'aac',
            '-b:a',
            soundRate,
          ]
        : // Players leave holes in a sound out: all that follows one would run ahead of its picture.
          ['-af', 'aresample=async=1:first_pts=0', '-c:a', 'aac']),
      ...['-c:v', 'copy', ...fastStart],
    ];
    const made = await runToPathOrBytes(tools, folder, { args, format: 'mp4' }, { kind: 'videos', output });
    if ('path' in made) return { ...made, warning };
    if (made.bytes.length > mergeLimits.maxOutputBytes)
      throw new Error(`合并后的视频超过 ${megabytes(mergeLimits.maxOutputBytes)}，请减少片段`);
    return { outputData: made.bytes, warning };
  });
}
