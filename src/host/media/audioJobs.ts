/*
 * Cuts, speeds up and joins sounds into new MP3 files with ffmpeg. `editAudio` makes one file per
 * range, or one of the whole sound, and removes the finished ones if a later one fails.
 * `concatAudio` brings its clips to one form and joins them in the order given. Both check the
 * request first, bring the sounds into a work folder, and write the result outside it through
 * `writeOutput`. The names come from `newPrefix`, which keeps the last time used in a variable
 * that all calls share.
 */
import { rm } from 'node:fs/promises';
import {
  type ConcatAudioRequest,
  concatLimits,
  type EditAudioRequest,
  type EditedAudio,
  type TimeRange,
} from '@/common/bridge/mediaOpsApi';
import { isRecord } from '@/common/isRecord';
import { readSeconds } from '@/common/mediaDescription';
import { bytesFromPayload } from '../bytesFromPayload';
import { asStereo, fewerChannels } from './channels';
import { fromStart, localInput, outputAs } from './ffmpeg';
import { inputFile, inputFiles, inWorkFolder, type MediaTools, outputPath, writeOutput } from './jobFiles';

const mp3 = ['-c:a', 'libmp3lame', '-q:a', '2'];
const noSound = '无效的音频数据';

/**
 * Shared by all calls of the process, so that two of them within one millisecond still get
 * different names.
 */
let lastTime = 0;

/**
 * The beginning of the names of a call's files: new for every call, so that none replaces a file that a node shows. The
 * time also tells the media collection that the studio made them.
 */
function newPrefix(wanted: unknown, usual: string): string {
  // At least one more than the last, so the number also keeps rising when the clock is set back.
  lastTime = Math.max(Date.now(), lastTime + 1);
  const given = typeof wanted === 'string' && wanted.trim() ? wanted : usual;
  // Disks allow 255 bytes, and a song's title may be long.
  const safe = [...given.replace(/[\\/:*?"<>|]/g, '_')].slice(0, 60).join('');
  return `${safe}-${lastTime}`;
}

/** ffmpeg leaves out parts of a sound that it speeds up by more than 2 in one step. */
function tempoSteps(tempo: unknown): number[] {
  // Held between 0.25 and 4; what isn't a positive number counts as 1. So 3 gives the steps 2 and
  // 1.5, 0.25 gives 0.5 twice, and 1 gives none.
  let rest = typeof tempo === 'number' && tempo > 0 ? Math.min(4, Math.max(0.25, tempo)) : 1;
  const steps: number[] = [];
  for (; rest > 2; rest /= 2) steps.push(2);
  for (; rest < 0.5; rest *= 2) steps.push(0.5);
  return rest === 1 ? steps : [...steps, rest];
}

const isRange = (range: unknown): range is TimeRange =>
  isRecord(range) &&
  Number.isFinite(range.start) &&
  Number.isFinite(range.end) &&
  Number(range.start) >= 0 &&
  Number(range.end) > Number(range.start);

export async function editAudio(
  tools: MediaTools,
  request: EditAudioRequest,
): Promise<{ outputs: EditedAudio[] }> {
  if (!isRecord(request)) throw new Error('无效的音频编辑参数');
  const { rootPath, filenamePrefix, segments, tempo, audioUrl, audioData } = request;
  if (!audioUrl && !bytesFromPayload(audioData)?.length) throw new Error(noSound);
  const prefix = newPrefix(filenamePrefix, 'audio-edit');
  const pathOf = (number: number) => outputPath(tools, rootPath, 'audios', `${prefix}-${number}.mp3`);
  // A folder that `outputPath` refuses ends the call here, before any sound is brought in.
  await pathOf(1);
  // An empty list is refused; leaving the ranges out means the whole sound.
  if (segments && !(Array.isArray(segments) && segments.length > 0 && segments.every(isRange)))
    throw new Error('无效的音频片段范围');
  const steps = tempoSteps(tempo);
  // The speed after clamping, which may differ from the one asked for: a tempo of 8 gives 4.
  // Lengths must be reckoned with this one.
  const factor = steps.reduce((product, step) => product * step, 1);

  const outputs: EditedAudio[] = [];
  try {
    await inWorkFolder(tools, async folder => {
      const source = await inputFile(tools, folder, { audioUrl, audioData }, noSound);
      // Without ranges the loop runs once, with `undefined` standing for the whole sound.
      for (const range of segments ?? [undefined]) {
        const path = await pathOf(outputs.length + 1);
        // The sound is read from its start: in an MP3 without an index, a jump lands somewhere near.
        const filters = [
          fromStart[1],
          ...(range
            ? [`atrim=start=${range.start.toFixed(6)}:end=${range.end.toFixed(6)}`, 'asetpts=PTS-STARTPTS']
            : []),
          ...steps.map(step => `atempo=${step}`),
          fewerChannels('mono|stereo'),
        ];
        // With `-abort_on empty_output` a range that lies behind the end of the sound is an error,
        // not an empty file.
        const args = ['-abort_on', 'empty_output', ...localInput(source), '-vn', '-af', filters.join(',')];
        await writeOutput(path, part => tools.ffmpeg.run([...args, ...mp3, ...outputAs('mp3', part)]));
        // Only the new file tells how long the whole is: without an index, a file's own length is an estimate.
        const duration = range
          ? (range.end - range.start) / factor
          : (readSeconds(await tools.ffmpeg.describe(path)) ?? 0);
        // `start` and `end` are seconds of the source, `duration` seconds of the result. The range
        // 10 to 16 at tempo 3 lasts 2 seconds; a whole sound that lasts 30 seconds at tempo 2 ends
        // at 60.
        const { start, end } = range ?? { start: 0, end: duration * factor };
        outputs.push({ path, start, end, duration });
      }
    });
  } catch (error) {
    // A file that can't be removed is passed over, so that the caller hears the error that stopped
    // the work.
    await Promise.all(outputs.map(({ path }) => rm(path, { force: true }).catch(() => {})));
    throw error;
  }
  return { outputs };
}

export async function concatAudio(tools: MediaTools, request: ConcatAudioRequest): Promise<{ path: string }> {
  if (!isRecord(request)) throw new Error('无效的音频拼接参数');
  const { audioData, clips, rootPath, filenamePrefix } = request;
  const { minClips, maxClips } = concatLimits;
  // `clips` win over `audioData`, whose entries are put into the same shape. With neither, the
  // list is empty.
  const sounds = clips ?? (Array.isArray(audioData) ? audioData.map(bytes => ({ audioData: bytes })) : []);
  const isUsable =
    Array.isArray(sounds) &&
    sounds.length >= minClips &&
    sounds.length <= maxClips &&
    sounds.every(
      sound => ('audioUrl' in sound && sound.audioUrl) || bytesFromPayload(sound.audioData)?.length,
    );
  if (!isUsable) throw new Error(`请提供 ${minClips}–${maxClips} 段有效音频`);
  const path = await outputPath(
    tools,
    rootPath,
    'audios',
    `${newPrefix(filenamePrefix, 'audio-concat')}.mp3`,
  );

  await inWorkFolder(tools, async folder => {
    const files = await inputFiles(tools, folder, sounds, noSound);
    const stereo = await Promise.all(files.map(file => asStereo(tools.ffmpeg, file)));
    // Two files give `[0:a:0]…[a0];[1:a:0]…[a1];[a0][a1]concat=n=2:v=0:a=1[out]`. The numbers are
    // places among the inputs, so `args` must list the files in this same order.
    const graph = [
      ...stereo.map((filter, place) => `[${place}:a:0]aresample=44100,${filter}[a${place}]`),
      `${files.map((_, place) => `[a${place}]`).join('')}concat=n=${files.length}:v=0:a=1[out]`,
    ];
    const args = [...files.flatMap(localInput), '-filter_complex', graph.join(';'), '-map', '[out]', ...mp3];
    await writeOutput(path, part => tools.ffmpeg.run([...args, ...outputAs('mp3', part)]));
  });
  return { path };
}
