import type { WebSocket } from 'ws';
import { z } from 'zod';
import type { SandboxContext } from '../context';
import { makeSpeech, type SpeechWish, speechSamples } from '../media/speech';
import { checkBody } from '../refusal';
import { json } from '../router';
import { requireKnownKey } from '../routes/keyProbes';
import { voiceProblem } from '../workbenches/speechVoices';

const text = z.string().min(1);
const synthesis = z.object({ model: text, input: z.object({ text: text.max(600), voice: text }) });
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

  const isVoice = (id: string) => !voiceProblem(context, id);

  router.on('POST /dashscope/api/v1/services/aigc/multimodal-generation/generation', request => {
    requireKnownKey(site, request);
    const { input } = checkBody(synthesis, request.json());
    if (!isVoice(input.voice)) return json(noSuchVoice, 400);
    return json({
      output: { audio: { url: media.add(request.origin, 'wav', 'speech', speechOf(input)) } },
    });
  });

  sockets.set('/dashscope/api-ws/v1/realtime', socket => {
    let voice: string | undefined;
    const send = talk(socket, ({ type, session, text: words }) => {
      if (type === 'session.update') {
        voice = session.voice;
        send(isVoice(session.voice) ? { type: 'session.updated' } : { type: 'error', error: noSuchVoice });
      }
      if (type === 'session.finish') send({ type: 'session.finished' });
      if (type !== 'input_text_buffer.append') return;
      note(words, voice);
      send({ type: 'input_text_buffer.committed' });
      send({
        type: 'response.audio.delta',
        delta: Buffer.from(speechSamples(words, voice).buffer).toString('base64'),
      });
    });
    send({ type: 'session.created', session: { id: `sess_${Date.now()}` } });
  });

  sockets.set('/dashscope/api-ws/v1/inference', socket => {
    let words = '';
    let voice: string | undefined;
    let format: 'mp3' | 'wav' = 'mp3';
    const send = talk(socket, async ({ header: { action }, payload: { parameters, input } }) => {
      if (action === 'continue-task') words += input.text;
      if (action === 'run-task') {
        voice = parameters.voice;
        if (parameters.format === 'wav') format = 'wav';
        send({
          header: isVoice(parameters.voice)
            ? { event: 'task-started' }
            : { event: 'task-failed', error_message: noSuchVoice.message },
        });
      }
      if (action !== 'finish-task') return;
      note(words, voice);
      socket.send(await makeSpeech({ text: words, voice, format }));
      send({ header: { event: 'task-finished' } });
    });
  });
}
