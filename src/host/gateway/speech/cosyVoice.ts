/*
 * Turns text into speech over a duplex WebSocket task. The order is fixed by the service's events:
 * `run-task` goes out on opening, the text only after `task-started`, followed at once by
 * `finish-task`; the sound gathers in `session.audio` until `task-finished` makes one data URL of
 * it. Word times are collected on the way and returned with the sound.
 */
import { randomUUID } from 'node:crypto';
import type { CosyVoiceRequest, SpeechAnswer, WordTime } from '@/common/bridge/speechApi';
import { createLog } from '@/common/log';
import { cutSpeechText } from '@/common/speechText';
import { audioDataUrl, runSpeechSocket } from './speechSocket';

export function synthesizeCosyVoice(base: string, request: CosyVoiceRequest): Promise<SpeechAnswer> {
  const {
    model,
    apiKey,
    voice,
    text,
    format = 'mp3',
    sampleRate = 24_000,
    volume = 50,
    rate = 1,
    pitch = 1,
  } = request;
  // One id for the whole task: it is in the header of each message and is handed back with the
  // answer.
  const taskId = randomUUID();
  // Markup is only understood as a whole.
  const pieces = request.enableSsml ? [text] : cutSpeechText(text);
  const message = (action: string, payload: object) => ({
    header: { action, task_id: taskId, streaming: 'duplex' },
    payload,
  });
  const parameters = {
    text_type: 'PlainText',
    voice,
    format,
    sample_rate: sampleRate,
    volume,
    rate,
    pitch,
    enable_ssml: request.enableSsml ?? false,
    word_timestamp_enabled: request.enableTimestamp,
    language_hints: request.languageHints?.length ? request.languageHints : undefined,
    instruction: request.instruction || undefined,
  };
  // `input` stays empty here, as the text follows in messages of its own.
  const task = {
    task_group: 'audio',
    task: 'tts',
    function: 'SpeechSynthesizer',
    model,
    parameters,
    input: {},
  };

  /** By sentence and place: the service may tell of a word more than once. */
  const words = new Map<string, WordTime>();

  return runSpeechSocket({
    url: `${base}/api-ws/v1/inference`,
    headers: { Authorization: `Bearer ${apiKey}`, 'X-DashScope-DataInspection': 'enable' },
    timeoutSeconds: 60,
    log: createLog('CosyVoice WebSocket'),
    onOpen: session => session.send(message('run-task', task)),
    onEvent({ header, payload }, session) {
      switch (header?.event) {
        case 'task-started':
          // The pieces belong to one task and go out in their order. They are sent with `order`
          // and not `send`: from here on a lost connection is reported with `outcomeUnknown`,
          // since the service already has text to work on.
          for (const piece of pieces) session.order(message('continue-task', { input: { text: piece } }));
          return session.send(message('finish-task', { input: {} }));
        case 'result-generated': {
          // An event may come without a sentence or without words; the defaults then make the loop
          // do nothing.
          const { index = 0, words: heard = [] } = payload?.output?.sentence ?? {};
          // For sentence 0 and a word that begins at 2 the key is `0 2`. A repeated word
          // overwrites its times but keeps its place in the map, so the list stays in the order of
          // first mention.
          for (const { text: word, begin_index, begin_time, end_time } of heard)
            words.set(`${index} ${begin_index}`, { word, begin_time, end_time });
          return;
        }
        case 'task-failed':
          return session.fail(header.error_message || 'Task failed', header.error_code);
        case 'task-finished': {
          // A task can finish without having sent any sound; that is a failure, not an empty file.
          if (session.audio.length === 0) return session.fail('No audio data received');
          const mimeType = format === 'wav' || format === 'pcm' ? `audio/${format}` : 'audio/mpeg';
          // `words` is left out altogether when none were heard: spreading `false` adds nothing.
          return session.end({
            success: true,
            audioUrl: audioDataUrl(mimeType, Buffer.concat(session.audio)),
            taskId,
            ...(words.size > 0 && { words: [...words.values()] }),
          });
        }
      }
    },
  });
}
