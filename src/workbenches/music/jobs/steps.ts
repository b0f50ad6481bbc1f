/*
 * Carries out the steps of a song's job. runStep picks a function by the step's name, and that
 * function answers with changes to the song and to the step instead of storing them itself; only
 * the second song of an order is put into the store from here. Makers are reached through
 * orderTask and text models through order, with checkpoint asked again after waits. Uploads leave
 * their file ids as step results, which buildSongRequest looks up by name, so they have to run
 * before the song is generated.
 */
import { firstCharacters } from '@/common/characters';
import { errorMessage } from '@/common/errors';
import { wrapError } from '@/models/transport/wrapError';
import type { SoundAnalysis } from '../media/tempo/analyzeAudio';
import { randomCover } from '../model/covers';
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
import { extractUpstreamFileId } from './fileId';
import { musicOrders as orders, textOrder } from './orders';
import {
  buildCoverPreprocessRequest,
  buildMurekaUploadRequest,
  buildMusicGenerationRequest,
  buildRemixRequest,
  buildStemsRequest,
  type MusicRequest,
  uploadPurposeOf,
} from './requests';
import { checkpoint, jobLog, order, orderTask, requireJob, type SongRun } from './songRun';
import { plainLyrics, plainTitle } from './songTexts';

/** The changes that a step makes to the song and to its own record. */
export interface StepOutcome {
  record?: Partial<MusicWork>;
  step?: Partial<MusicJobStep>;
}

type Sound = Pick<MusicWork, 'durationSec'> & { audio: MusicAudioRef };

/** Mureka takes 10 MB, and hears the first half minute: the rest needn't travel. */
const uploads = { maxBytes: 10 * 1024 * 1024, seconds: 40 };

/** Where a maker finds a song to go by, or a voice. `upload` is for Mureka. */
function referenceUrl(
  run: SongRun,
  { audio, durationSec }: Sound,
  upload?: { oversizeMessage: string },
): Promise<string> {
  async function send() {
    // Only an upload is cut: a song of 200 seconds goes as its first 40, while without `upload` no
    // limit is passed on.
    const { assetUrl } = await run.media.asMp3(audio, durationSec, upload && uploads.seconds);
    return run.api.toPublicUrl(assetUrl, upload && { maxBytes: uploads.maxBytes, ...upload });
  }
  // The promise itself is kept, by the sound's address, so steps that ask while the first is still
  // sending share one conversion. A failed one is dropped, and the next call sends anew.
  const known =
    run.publicUrls.get(audio.assetUrl) ??
    send().catch(error => {
      run.publicUrls.delete(audio.assetUrl);
      throw error;
    });
  // The catch above runs later than this line even if sending fails at once, so a failure can't be
  // put back after its delete.
  run.publicUrls.set(audio.assetUrl, known);
  return known;
}

function requireSource(run: SongRun, song: MusicWork): MusicWork & { audio: MusicAudioRef } {
  const source = song.remix && findRemixSource(song.remix, run.store.get);
  if (!source?.audio) throw new Error('参考音乐已删除，无法继续生成');
  // The audio is named again because the check above narrows only the property: a bare spread
  // would still have it as optional.
  return { ...source, audio: source.audio };
}

async function writeLyrics(run: SongRun): Promise<StepOutcome> {
  const { prompt, style } = checkpoint(run);
  const { textModelId } = requireJob(run);
  if (!textModelId) throw new Error('作词失败：未选择文本模型');
  try {
    const lyrics = await order(run, textOrder, {
      wish: 'write-lyrics',
      send: payment => run.text.genLyrics(textModelId, prompt, style, payment.order),
    });
    return { record: { lyrics: plainLyrics(lyrics) } };
  } catch (cause) {
    // Asked before the error is wrapped: if checkpoint throws, its own error leaves the step and
    // not one about failed lyrics.
    checkpoint(run);
    throw wrapError(cause, `作词失败：${errorMessage(cause)}`);
  }
}

async function nameTitle(run: SongRun): Promise<StepOutcome> {
  const { prompt } = checkpoint(run);
  const { textModelId } = requireJob(run);
  // Serves three cases: no text model, a failed request, and a title of which plainTitle leaves
  // nothing.
  const fallback = firstCharacters(prompt.trim(), 12) || '未命名';
  if (!textModelId) return { record: { title: fallback } };
  const title = await order(run, textOrder, {
    wish: 'name-title',
    send: payment => run.text.genTitle(textModelId, prompt, payment.order),
  }).catch(error => {
    checkpoint(run);
    jobLog.warn('起名失败，回落描述前 12 字', error);
    return '';
  });
  return { record: { title: plainTitle(title) || fallback } };
}

async function upload(run: SongRun, index: number, name: UploadStepName): Promise<StepOutcome> {
  // The sound is looked up and sent inside the callback, so none of that work is done unless
  // orderTask calls for a request.
  const task = await orderTask(run, index, orders(run).preparation, async () => {
    const song = checkpoint(run);
    const isRemix = song.remix !== undefined;
    const sound = isRemix ? requireSource(run, song) : song.voiceRef;
    // Reached for a lost voice only, since requireSource throws by itself when a remix has lost
    // its source.
    if (!sound) throw new Error('参考音色已丢失，请重新选择后再生成');
    const oversizeMessage = isRemix
      ? '参考音乐超过 10MB，无法用于该改编方式'
      : '参考音色超过 10MB，请重新选择';
    const url = await referenceUrl(run, sound, { oversizeMessage });
    return buildMurekaUploadRequest(uploadPurposeOf(name), url);
  });
  return { step: { result: extractUpstreamFileId(task) } };
}

async function preprocessCover(run: SongRun, index: number): Promise<StepOutcome> {
  const task = await orderTask(run, index, orders(run).preparation, async () =>
    buildCoverPreprocessRequest(await referenceUrl(run, requireSource(run, checkpoint(run)))),
  );
  return { step: { result: extractUpstreamFileId(task) } };
}

async function buildSongRequest(run: SongRun): Promise<MusicRequest> {
  const song = checkpoint(run);
  const { steps } = requireJob(run);
  // Undefined when the job has no such step or the step has no result yet.
  const resultOf = (name: MusicStepName) => steps.find(step => step.name === name)?.result;
  const { remix, engine } = song;
  if (remix) {
    // Only this engine is given an address here; for the others `audioUrl` stays empty, and no
    // source is required at this point.
    const audioUrl = engine === 'minimax-cover' ? await referenceUrl(run, requireSource(run, song)) : '';
    return buildRemixRequest({ ...song, ...remix, audioUrl, resultOf });
  }
  if (!isCreateEngine(engine)) throw new Error('创作记录的模型无效');
  return buildMusicGenerationRequest({ ...song, model: engine, vocalId: resultOf('upload-vocal') });
}

/** The second song of an order becomes a work of its own: once, however often the step is taken up. */
async function addSecond(run: SongRun, audio: MusicAudioRef): Promise<void> {
  // The id is derived and not random: a song `abc` gets `abc_2` each time, which is how the next
  // line notices that an earlier run has stored it.
  const id = `${run.id}_2`;
  if (run.store.get(id)) return;
  // `job` and `phase` are left behind, so the copy is a finished work without a chain of steps;
  // the rest, such as its texts, is shared with the first song.
  const { job, phase, ...song } = checkpoint(run);
  // An unreadable second song is still kept, just without length and tempo. For the first song,
  // generate lets the same failure through.
  const { durationSec, bpm } = await run.media.analyzeAudio(audio).catch((): SoundAnalysis => ({}));
  const own = { id, createdAt: run.now(), cover: randomCover(run.rand) };
  // A failed write doesn't fail the step, as the first song is still to be recorded; the id is
  // noted in `unstored` instead.
  await run.store.put({ ...song, ...own, status: 'done', audio, durationSec, bpm }).catch(error => {
    jobLog.warn('第二首歌未能写入磁盘', error);
    run.unstored.add(id);
  });
}

async function generate(run: SongRun, index: number): Promise<StepOutcome> {
  const made = await orderTask(run, index, orders(run).song, () => buildSongRequest(run));
  const { second, ...audio } = made;
  // Stored before the first song is measured, so the second survives if that measuring throws.
  if (second) await addSecond(run, second);
  const { durationSec, bpm } = await run.media.analyzeAudio(audio);
  return { record: { audio, durationSec, bpm }, step: { result: audio.remoteUrl ?? audio.assetUrl } };
}

const round = (value: number, digits: number) => Math.round(value * 10 ** digits) / 10 ** digits;

/** A song that is counted at half or twice its speed is meant at the speed that lies nearer to the target. */
function countedTempo(bpm: number, targetBpm: number): number {
  // With a target of 120, a count of 240 gives 0.5 and is read as 120; a count of 60 gives 2 and
  // is read as 120 too; a count of 100 gives 1.2 and stands.
  const ratio = targetBpm / bpm;
  if (ratio < 0.6) return bpm / 2;
  return ratio > 1.7 ? bpm * 2 : bpm;
}

async function findTarget(run: SongRun, song: MusicWork, sourceBpm: number): Promise<number | undefined> {
  const { remix, prompt, style } = song;
  // A fixed choice is worked out from the source's tempo alone; only `auto` goes on to ask the
  // text model.
  if (remix?.tempo !== 'auto') return remix && targetTempo(remix.tempo, sourceBpm)?.targetBpm;
  const { textModelId } = requireJob(run);
  // Only a text tells what would suit it.
  if (!textModelId || !(prompt + style).trim()) return undefined;
  try {
    // The suggestion travels as text, like other text orders: 96 becomes "96" and is turned back
    // below, and no suggestion becomes an empty string, which yields no target.
    const wished = await order(run, textOrder, {
      wish: 'tempo',
      send: async payment =>
        String((await run.text.suggestBpm(textModelId, prompt, style, payment.order)) ?? ''),
    });
    return wished ? reachableTempo(Number(wished), sourceBpm).targetBpm : undefined;
  } catch (error) {
    jobLog.warn('AI 自适应速度失败，跳过变速', error);
    return undefined;
  }
}

/**
 * A missing source tempo, a missing target or a failed edit is recorded as `tempoFailed` and
 * leaves the audio as it was, so the song is still delivered at its own speed.
 */
async function stretch(run: SongRun): Promise<StepOutcome> {
  const song = checkpoint(run);
  const { remix, audio, durationSec, bpm } = song;
  if (!remix || remix.tempo === 'orig') return {};
  const sourceBpm = findRemixSource(remix, run.store.get)?.bpm;
  // The tempo is null when no beat was found and absent when it wasn't measured; neither can be
  // aimed at.
  if (typeof sourceBpm !== 'number') return { record: { tempoFailed: true } };
  const targetBpm = await findTarget(run, song, sourceBpm);
  // findTarget turns a failed request into undefined, so checkpoint gets its say before that is
  // recorded as a failed tempo.
  checkpoint(run);
  if (!targetBpm) return { record: { tempoFailed: true } };

  const aimed = { remix: { ...remix, targetBpm } };
  // The new song's own measured tempo counts; without one it is taken to run at the source's.
  const base = bpm && bpm > 0 ? countedTempo(bpm, targetBpm) : sourceBpm;
  const ratio = base > 0 ? limitTempoRatio(targetBpm / base) : 1;
  // Within three per cent the audio is left alone: 120 aimed at from 118 is a ratio of about
  // 1.017. The target is recorded all the same.
  if (ratio >= 0.97 && ratio <= 1.03) return { record: aimed };
  const failed = { record: { ...aimed, tempoFailed: true } };
  // The length is needed because the new one is calculated from it: 180 seconds at a ratio of 1.2
  // become 150.
  if (!audio || !durationSec) return failed;
  try {
    const stretched = await run.media.stretchAudio(audio, ratio, run.id);
    checkpoint(run);
    const analysis = await run.media.analyzeAudio(stretched);
    return {
      record: { ...aimed, audio: stretched, bpm: analysis.bpm, durationSec: round(durationSec / ratio, 2) },
    };
  } catch (error) {
    // An error from the checkpoint inside the try lands here too; asking again lets it out instead
    // of passing it off as a failed stretch.
    checkpoint(run);
    jobLog.warn('变速失败，保留原速版本', error);
    return failed;
  }
}

/** Splits the song into its tracks. */
export const splitSong = (run: SongRun): Promise<Pick<MusicStems, 'tracks' | 'midi' | 'archive'>> =>
  orderTask(run, 0, orders(run).stems, async () => {
    const { audio, stems } = checkpoint(run);
    if (!audio || !stems) throw new Error('作品尚未完成');
    return buildStemsRequest(await run.api.toPublicUrl(audio.assetUrl), stems.mode);
  });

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
      // Stems are ordered through splitSong. Rejecting, not throwing, keeps every failure of
      // runStep in its promise.
      return Promise.reject(new Error('分轨不属于作品生成链路'));
  }
}
