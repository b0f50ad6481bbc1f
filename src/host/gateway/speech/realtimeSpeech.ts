/*
 * Speaks a text through a realtime session and returns it as a WAV data URL. The service's events
 * drive it: `session.created` is answered with the settings, `session.updated` with the text and
 * the end of input, the deltas fill `session.audio`, and `session.finished` checks the sound and
 * wraps it. The service sends bare PCM samples, so the header that makes them playable is written
 * here.
 */
import type { RealtimeSpeechRequest, SpeechAnswer } from '@/common/bridge/speechApi';
import { createLog } from '@/common/log';
import { audioDataUrl, runSpeechSocket, type SpeechSession } from './speechSocket';

/**
 * Used both in the settings sent to the service and in the WAV header. If the two differed, the
 * speech would play at the wrong speed and pitch.
 */
const sampleRate = 24_000;
/** A fifth of a second. */
const fewestBytes = 9600;

/**
 * Puts the 44-byte WAV header before the samples, with its numbers in little-endian order. For
 * 9600 bytes at 24,000 Hz, mono and 16 bits, a frame has 2 bytes, a second has 48,000, and the
 * RIFF size is 9636.
 */
function wrapPcmAsWav(pcm: Buffer, rate: number, channels = 1, bits = 16): Buffer {
  const frameBytes = (channels * bits) / 8;
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  // Counts what follows this field: the 44 bytes of the header less the first 8, plus the samples.
  header.writeUInt32LE(36 + pcm.length, 4);
  header.write('WAVEfmt ', 8);
  // The length of the format block, 16 bytes, and after it format 1, which is uncompressed PCM.
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(channels, 22);
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(rate * frameBytes, 28);
  header.writeUInt16LE(frameBytes, 32);
  header.writeUInt16LE(bits, 34);
  header.write('data', 36);
  header.writeUInt32LE(pcm.length, 40);
  return Buffer.concat([header, pcm]);
}

/** Qwen's realtime synthesis, the only one that speaks with cloned voices. */
export function synthesizeRealtime(
  base: string,
  { model, apiKey, voice, text, languageType = 'Chinese' }: RealtimeSpeechRequest,
): Promise<SpeechAnswer> {
  let sessionId: string | undefined;
  let sent = 0;
  // The running number keeps the ids apart even when two messages are made in the same
  // millisecond.
  const message = (type: string, fields?: object) => ({
    type,
    event_id: `evt_${Date.now()}_${++sent}`,
    ...fields,
  });
  const send = (session: SpeechSession, type: string, fields?: object) => session.send(message(type, fields));

  return runSpeechSocket({
    url: `${base}/api-ws/v1/realtime?model=${encodeURIComponent(model)}`,
    headers: { Authorization: `Bearer ${apiKey}` },
    timeoutSeconds: 30,
    log: createLog('WebSocket TTS'),
    onEvent(event, session) {
      switch (event.type ?? event.event) {
        case 'error':
          return session.fail(event.error?.message || 'Server error', event.error?.code);
        case 'session.created':
          sessionId = event.session?.id;
          // The text has to wait until the service confirms these settings, or it might be spoken
          // without the chosen voice.
          return send(session, 'session.update', {
            session: {
              model,
              mode: 'server_commit',
              voice,
              language_type: languageType,
              response_format: 'pcm',
              sample_rate: sampleRate,
            },
          });
        case 'session.updated':
          session.order(message('input_text_buffer.append', { text }));
          // No more text comes: the service would wait for it before it says a short one.
          return send(session, 'session.finish');
        case 'response.audio.delta':
          // Each delta is decoded by itself, because base64 padding at the end of a piece would
          // spoil a joined string.
          if (event.delta) session.audio.push(Buffer.from(event.delta, 'base64'));
          return;
        case 'session.finished': {
          const pcm = Buffer.concat(session.audio);
          if (pcm.length === 0) return session.fail('No audio data received');
          // At 24,000 samples of 2 bytes a second has 48,000 bytes, so 9600 is the least that
          // passes and 9599 is refused.
          if (pcm.length < fewestBytes) return session.fail('合成音频异常（近似空），请重试');
          return session.end({
            success: true,
            audioUrl: audioDataUrl('audio/wav', wrapPcmAsWav(pcm, sampleRate)),
            sessionId,
          });
        }
      }
    },
  });
}
