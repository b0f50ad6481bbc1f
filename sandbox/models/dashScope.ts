import type { WebSocket } from 'ws';
import { z } from 'zod';
import type { SandboxContext } from '../context';
import { makeSpeech, type SpeechWish, speechSamples, syllableSeconds, timedWords } from '../media/speech';
import { checkBody } from '../refusal';
import { json } from '../router';
import { requireKnownKey } from '../routes/keyProbes';
import { instructionProblem } from '../workbenches/instructions';
import { voiceProblem } from '../workbenches/speechVoices';

const text = z.string().min(1);
const synthesis = z.strictObject({
  model: text,
  input: z.strictObject({
    text: text.max(600),
    voice: text,
    language_type: text.optional(),
    instructions: text.optional(),
    optimize_instructions: z.boolean().optional(),
  }),
});
/** What is wrong with the accounts behind these keys, which can be typed in the settings. */
export const troubledKeys: Record<string, readonly [status: number, code: string, message: string]> = {
  'sk-practice-used-up': [
    403,
    'AllocationQuota.FreeTierOnly',
    'The free tier of the model has been exhausted.',
  ],
  'sk-practice-not-open': [403, 'AccessDenied.Unpurchased', 'Access to model denied.'],
  'sk-practice-in-arrears': [
    400,
    'Arrearage',
    'Access denied, please make sure your account is in good standing.',
  ],
};
const noSuchVoice = { code: 'VoiceNotFound', message: 'no such voice' };

/** Hears a socket's JSON messages; answers how to send one. */
// biome-ignore lint/suspicious/noExplicitAny: each protocol reads the fields that it knows
function talk(socket: WebSocket, onMessage: (message: any) => unknown) {
  socket.on('message', async data => {
    try {
      await onMessage(JSON.parse(String(data)));
    } catch {
      socket.close(1007);
    }
  });
  return (message: object) => socket.send(JSON.stringify(message));
}

/** As the service counts: a Chinese character twice. */
const lengthOf = (said: string) => said.length + (said.match(/\p{Script=Han}/gu)?.length ?? 0);
const longestPiece = 20_000;
const frameBytes = 64 * 1024;

/** Whether the markup is one element with all that it opens closed again. */
function isWellFormed(markup: string): boolean {
  const open: string[] = [];
  for (const [, end, name = '', self] of markup.matchAll(/<(\/?)([A-Za-z]+)[^<>]*?(\/?)>/g)) {
    if (end && open.pop() !== name) return false;
    if (!end && !self) open.push(name);
  }
  const rest = markup.replace(/<\/?[A-Za-z]+(\s+\w+="[^"<]*")*\s*\/?>/g, '');
  return (
    open.length === 0 && /^<speak[\s>].*<\/speak>$/s.test(markup.trim()) && !/[<>]|&(?!\w+;|#)/.test(rest)
  );
}

/** The reason why the service refuses a task's text; nothing when the text is fine. */
function textProblem(pieces: readonly string[], isMarkup: boolean): string | undefined {
  if (pieces.some(piece => lengthOf(piece) > longestPiece)) return 'the text is too long for one piece';
  if (isMarkup && pieces.length !== 1) return 'ssml has to come in one piece';
  return isMarkup && !isWellFormed(pieces[0] ?? '') ? 'the ssml is not well-formed' : undefined;
}

/** The spoken words of a marked-up text. A break becomes a silence of its length. */
const heardOf = (markup: string) =>
  markup
    .replace(/<break time="([\d.]+)(m?)s"\s*\/>/g, (_, time: string, milli: string) =>
      ' '.repeat(Math.round(Number(time) / (milli ? 1000 : 1) / syllableSeconds)),
    )
    .replace(/<sub alias="([^"]*)">.*?<\/sub>/gs, '$1')
    .replace(/<[^>]*>/g, '');

/** DashScope's speech: ready-made voices, the user's own, and the two sockets. */
export function addDashScopeRoutes(context: SandboxContext): void {
  const { router, sockets, media, site } = context;
  const speechOf = ({ text, voice }: { text: string; voice: string }): SpeechWish => ({
    text,
    voice,
    format: 'wav',
  });
  /** Sockets send the sound itself; it is noted all the same, since transcriptions know what was said here. */
  const note = (text: string, voice?: string) => void media.add('', 'wav', 'speech', { text, voice });

  /** Notes an order, which costs money from now on. Answers whether the connection is to go on. */
  function accept(path: string, socket: WebSocket): boolean {
    const fault = context.faults.takeForRequest(path);
    context.log.push({ method: 'SOCKET', path, at: Date.now(), isAbandoned: Boolean(fault) });
    if (fault) socket.terminate();
    return !fault;
  }

  router.on('POST /dashscope/api/v1/services/aigc/multimodal-generation/generation', request => {
    const [status, code, message] = troubledKeys[request.bearer ?? ''] ?? [];
    if (status) return json({ code, message }, status);
    requireKnownKey(site, request);
    const { model, input } = checkBody(synthesis, request.json());
    const problem = voiceProblem(context, input.voice, model);
    if (problem) return json({ ...noSuchVoice, message: problem }, 400);
    return json({
      output: { audio: { url: media.add(request.origin, 'wav', 'speech', speechOf(input)) } },
    });
  });

  const realtime = '/dashscope/api-ws/v1/realtime';
  sockets.set(realtime, socket => {
    let voice: string | undefined;
    let heard = '';
    const send = talk(socket, ({ type, session, text: words }) => {
      if (type === 'session.update') {
        voice = session.voice;
        const message = voiceProblem(context, session.voice, session.model);
        send(message ? { type: 'error', error: { ...noSuchVoice, message } } : { type: 'session.updated' });
      }
      if (type === 'input_text_buffer.append' && accept(realtime, socket)) heard += words;
      // Before the end of the session, the service waits for more of a short text.
      if (type !== 'session.finish') return;
      if (heard) {
        note(heard, voice);
        send({ type: 'input_text_buffer.committed' });
        send({
          type: 'response.audio.delta',
          delta: Buffer.from(speechSamples(heard, voice).buffer).toString('base64'),
        });
      }
      send({ type: 'session.finished' });
    });
    send({ type: 'session.created', session: { id: `sess_${Date.now()}` } });
  });

  const inference = '/dashscope/api-ws/v1/inference';
  sockets.set(inference, socket => {
    const pieces: string[] = [];
    let voice: string | undefined;
    let format: 'mp3' | 'wav' = 'mp3';
    let isMarkup = false;
    let tellsWords = false;
    const answer = (problem: string | undefined, event: string) =>
      send({ header: problem ? { event: 'task-failed', error_message: problem } : { event } });
    const send = talk(socket, async ({ header: { action }, payload: { model, parameters, input } }) => {
      if (action === 'continue-task') pieces.push(input.text);
      if (action === 'run-task') {
        voice = parameters.voice;
        if (parameters.format === 'wav') format = 'wav';
        isMarkup = parameters.enable_ssml;
        tellsWords = parameters.word_timestamp_enabled === true;
        const problem =
          voiceProblem(context, parameters.voice, model) ??
          instructionProblem(parameters.voice, parameters.instruction);
        answer(problem, 'task-started');
      }
      if (action !== 'finish-task') return;
      const problem = textProblem(pieces, isMarkup);
      if (problem) return answer(problem, '');
      if (!accept(inference, socket)) return;
      const said = isMarkup ? heardOf(pieces.join('')) : pieces.join('');
      note(said, voice);
      const sound = await makeSpeech({ text: said, voice, format });
      for (let at = 0; at < sound.length; at += frameBytes) {
        send({ header: { event: 'result-generated' } });
        socket.send(sound.subarray(at, at + frameBytes));
      }
      if (tellsWords) {
        send({
          header: { event: 'result-generated' },
          payload: { output: { sentence: { index: 0, words: timedWords(said) } } },
        });
      }
      answer(undefined, 'task-finished');
    });
  });
}
