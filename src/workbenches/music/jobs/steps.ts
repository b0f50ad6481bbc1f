import { mapWithLimit } from '@/common/async';
import { firstCharacters } from '@/common/characters';
import { errorMessage } from '@/common/errors';
import { extensionOf } from '@/common/mediaTypes';
import type { GatewayTaskStatus } from '@/models/tasks/gatewayTask';
import { UnreachableMediaError } from '@/storage/media/assetBytes';
import { fileNameFromUrl } from '../media/fileNameFromUrl';
import { isCreateEngine } from '../model/engines';
import type {
  MusicAudioRef,
  MusicJobStep,
  MusicStems,
  MusicStepName,
  MusicWork,
  UploadStepName,
} from '../model/musicWork';
import { findRemixSource } from '../model/sources';
import { limitTempoRatio, reachableTempo, targetTempo } from '../model/tempoRules';
import { acceptsUpload, largestUpload } from '../model/uploads';
import { extractUpstreamFileId } from './fileId';
import {
  buildCoverPreprocessRequest,
  buildCoverRequest,
  buildMurekaInstrumentalRequest,
  buildMurekaRemixPrompt,
  buildMurekaSongRequest,
  buildMurekaUploadRequest,
  buildMusicGenerationRequest,
  buildRemixPrompt,
  buildStemsRequest,
  type MusicRequest,
  uploadPurposeOf,
} from './requests';
import {
  awaitNetwork,
  checkpoint,
  forgetTask,
  jobLog,
  requireJob,
  runTask,
  type SongRun,
  saveStep,
  throughOutage,
} from './songRun';

/** What a step has made, of the song and of its own record. */
export interface StepOutcome {
  record?: Partial<MusicWork>;
  step?: Partial<MusicJobStep>;
}

function publicUrl(run: SongRun, audio: MusicAudioRef, oversizeMessage?: string): Promise<string> {
  const options = oversizeMessage ? { maxBytes: largestUpload, oversizeMessage } : undefined;
  const known =
    run.publicUrls.get(audio.assetUrl) ??
    throughOutage(run, () => run.api.toPublicUrl(audio.assetUrl, options));
  run.publicUrls.set(audio.assetUrl, known);
  return known;
}

function requireSource(run: SongRun, song: MusicWork): MusicWork & { audio: MusicAudioRef } {
  const source = song.remix && findRemixSource(song.remix, run.store.get);
  if (!source?.audio) throw new Error('参考音乐已删除，无法继续生成');
  return { ...source, audio: source.audio };
}

async function writeLyrics(run: SongRun): Promise<StepOutcome> {
  const { prompt, style } = checkpoint(run);
  const { textModelId } = requireJob(run);
  if (!textModelId) throw new Error('作词失败：未选择文本模型');
  try {
    const lyrics = await throughOutage(run, () => run.text.genLyrics(textModelId, prompt, style));
    return { record: { lyrics } };
  } catch (cause) {
    throw new Error(`作词失败：${errorMessage(cause)}`, { cause });
  }
}

async function nameTitle(run: SongRun): Promise<StepOutcome> {
  const { prompt } = checkpoint(run);
  const { textModelId } = requireJob(run);
  const fallback = firstCharacters(prompt.trim(), 12) || '未命名';
  if (!textModelId) return { record: { title: fallback } };
  const title = await run.text.genTitle(textModelId, prompt).catch(error => {
    jobLog.warn('起名失败，回落描述前 12 字', error);
    return '';
  });
  return { record: { title: title || fallback } };
}

async function upload(run: SongRun, index: number, name: UploadStepName): Promise<StepOutcome> {
  const task = await runTask(run, index, async () => {
    const song = checkpoint(run);
    const isRemix = song.remix !== undefined;
    const audio = isRemix ? requireSource(run, song).audio : song.voiceRef?.audio;
    if (!audio) throw new Error('参考音色已丢失，请重新选择后再生成');
    if (!acceptsUpload(audio)) throw new Error(`${isRemix ? '参考音乐' : '参考音色'}格式不支持`);
    const oversize = isRemix ? '参考音乐超过 10MB，无法用于该改编方式' : '参考音色超过 10MB，请重新选择';
    return buildMurekaUploadRequest(uploadPurposeOf(name), await publicUrl(run, audio, oversize));
  });
  return { step: { result: extractUpstreamFileId(task) } };
}

async function preprocessCover(run: SongRun, index: number): Promise<StepOutcome> {
  const task = await runTask(run, index, async () =>
    buildCoverPreprocessRequest(await publicUrl(run, requireSource(run, checkpoint(run)).audio)),
  );
  return { step: { result: extractUpstreamFileId(task) } };
}

async function buildSongRequest(run: SongRun): Promise<MusicRequest> {
  const song = checkpoint(run);
  const { steps } = requireJob(run);
  const resultOf = (name: MusicStepName) => steps.find(step => step.name === name)?.result;
  const { remix, engine, prompt, style, title, lyrics, instrumental } = song;
  if (!remix) {
    if (!isCreateEngine(engine)) throw new Error('创作记录的模型无效');
    const vocalId = resultOf('upload-vocal');
    return buildMusicGenerationRequest({
      model: engine,
      prompt,
      style,
      title,
      lyrics,
      instrumental,
      vocalId,
    });
  }
  const { mode, keepLyrics, keepVoice } = remix;
  if (engine === 'minimax-cover') {
    return buildCoverRequest({
      audioUrl: await publicUrl(run, requireSource(run, song).audio),
      prompt: buildRemixPrompt(mode, prompt, style, !keepLyrics && !instrumental),
      lyrics,
      coverFeatureId: resultOf('cover-preprocess'),
    });
  }
  const instrumentalId = resultOf('upload-instrumental');
  if (instrumentalId) return buildMurekaInstrumentalRequest({ instrumentalId });
  return buildMurekaSongRequest({
    lyrics,
    prompt: buildMurekaRemixPrompt({ mode, keepVoice, prompt, style }),
    referenceId: resultOf('upload-reference'),
    vocalId: resultOf('upload-vocal'),
  });
}

/** A task may bring several songs: the first one counts. */
const firstUrl = ({ resultUrl, results = [] }: GatewayTaskStatus): string | undefined =>
  resultUrl ?? results.map(({ url }) => url).find(Boolean);

async function fetchSong(run: SongRun, url: string): Promise<Partial<MusicWork>> {
  const audio = await run.media.persistRemoteAudio(url);
  checkpoint(run);
  const { durationSec, bpm } = await run.media.analyzeAudio(audio);
  return { audio, durationSec, bpm };
}

async function generate(run: SongRun, index: number): Promise<StepOutcome> {
  const task = await runTask(run, index, () => buildSongRequest(run));
  const url = firstUrl(task);
  if (!url) throw new Error('任务已成功，但未返回音频');
  // It is paid for, and made: that the network is gone is no failure of the song.
  const record = await awaitNetwork(
    run,
    () => fetchSong(run, url),
    error => error instanceof UnreachableMediaError,
  );
  return { record, step: { result: url } };
}

const round = (value: number, digits: number) => Math.round(value * 10 ** digits) / 10 ** digits;

/** A song that is counted at half or twice its speed is meant at the speed that lies nearer to the target. */
function countedTempo(bpm: number, targetBpm: number): number {
  const ratio = targetBpm / bpm;
  if (ratio < 0.6) return bpm / 2;
  return ratio > 1.7 ? bpm * 2 : bpm;
}

async function findTarget(run: SongRun, song: MusicWork, sourceBpm: number): Promise<number | undefined> {
  const { remix, prompt, style } = song;
  if (remix?.tempo !== 'auto') return remix && targetTempo(remix.tempo, sourceBpm)?.targetBpm;
  const { textModelId } = requireJob(run);
  if (!textModelId) return undefined;
  try {
    const wished = await run.text.suggestBpm(textModelId, prompt, style);
    return wished && reachableTempo(wished, sourceBpm).targetBpm;
  } catch (error) {
    jobLog.warn('AI 自适应速度失败，跳过变速', error);
    return undefined;
  }
}

async function stretch(run: SongRun): Promise<StepOutcome> {
  const song = checkpoint(run);
  const { remix, audio, durationSec, bpm } = song;
  if (!remix || remix.tempo === 'orig') return {};
  const sourceBpm = findRemixSource(remix, run.store.get)?.bpm;
  if (typeof sourceBpm !== 'number') return { record: { tempoFailed: true } };
  const targetBpm = await findTarget(run, song, sourceBpm);
  checkpoint(run);
  if (!targetBpm) return { record: { tempoFailed: true } };

  const aimed = { remix: { ...remix, targetBpm } };
  const base = bpm && bpm > 0 ? countedTempo(bpm, targetBpm) : sourceBpm;
  const ratio = base > 0 ? limitTempoRatio(targetBpm / base) : 1;
  if (ratio >= 0.97 && ratio <= 1.03) return { record: aimed };
  const failed = { record: { ...aimed, tempoFailed: true } };
  if (!audio || !durationSec) return failed;
  try {
    const stretched = await run.media.stretchAudio(audio, ratio, run.id);
    checkpoint(run);
    const analysis = await run.media.analyzeAudio(stretched);
    return {
      record: { ...aimed, audio: stretched, bpm: analysis.bpm, durationSec: round(durationSec / ratio, 2) },
    };
  } catch (error) {
    checkpoint(run);
    jobLog.warn('变速失败，保留原速版本', error);
    return failed;
  }
}

/** Written beside the tracks by some makers: nothing that one could listen to. */
const sideFiles = ['json', 'txt', 'pdf', 'lrc', 'srt', 'png', 'jpg', 'jpeg', 'webp'];
const isMidi = (extension: string) => extension === 'mid' || extension === 'midi';

/** Tracks of a song can be large: more at a time would fill the memory. */
const tracksAtOnce = 2;

/** Splits the song into its tracks. */
export async function splitSong(
  run: SongRun,
  index: number,
): Promise<Pick<MusicStems, 'tracks' | 'midi' | 'archive'>> {
  const task = await runTask(run, index, async () => {
    const { audio, stems } = checkpoint(run);
    if (!audio || !stems) throw new Error('作品尚未完成');
    return buildStemsRequest(await publicUrl(run, audio), stems.mode);
  });
  const listed = (task.results ?? []).flatMap(({ url }) => url ?? []);
  const urls = listed.length > 0 ? listed : [task.resultUrl ?? ''].filter(Boolean);
  const files = urls.map(url => {
    const name = fileNameFromUrl(url);
    return { url, name, extension: extensionOf(name) };
  });
  const midi = files.find(file => isMidi(file.extension));
  const archive = files.find(file => file.extension === 'zip');
  const tracks = files.filter(
    ({ extension }) => !isMidi(extension) && extension !== 'zip' && !sideFiles.includes(extension),
  );
  if (tracks.length === 0 && !archive) {
    await saveStep(run, index, forgetTask);
    throw new Error('分离未返回音轨');
  }

  const wanted = [
    ...tracks.map(({ url }) => ({ url, kind: undefined })),
    ...(midi ? [{ url: midi.url, kind: 'midi' as const }] : []),
    ...(archive ? [{ url: archive.url, kind: 'archive' as const }] : []),
  ];
  const stored = await mapWithLimit(wanted, tracksAtOnce, async ({ url, kind }) => {
    checkpoint(run);
    return { kind, audio: await run.media.persistRemoteAudio(url, kind) };
  });
  const sideFile = (kind: 'midi' | 'archive') => stored.find(file => file.kind === kind)?.audio;
  return {
    tracks: tracks.map(({ name, url }, place) => ({
      name,
      audio: stored[place]?.audio ?? { assetUrl: url, remoteUrl: url },
    })),
    midi: sideFile('midi'),
    archive: sideFile('archive'),
  };
}

/** Runs one step of a song's chain. */
export function runStep(run: SongRun, index: number, { name }: MusicJobStep): Promise<StepOutcome> {
  switch (name) {
    case 'write-lyrics':
      return writeLyrics(run);
    case 'name-title':
      return nameTitle(run);
    case 'upload-reference':
    case 'upload-vocal':
    case 'upload-instrumental':
      return upload(run, index, name);
    case 'cover-preprocess':
      return preprocessCover(run, index);
    case 'generate':
      return generate(run, index);
    case 'stretch':
      return stretch(run);
    case 'stems':
      return Promise.reject(new Error('分轨不属于作品生成链路'));
  }
}
