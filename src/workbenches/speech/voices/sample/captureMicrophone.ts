import { toPcm16, wavFile } from '@/common/wav';
import { platformHost } from '@/platform/platformHost';
import gatherBlocks from './gatherBlocks.worklet?worker&url';

/** The voice services take it as it is, and every device can give it. */
const sampleRate = 48_000;

export interface Recording {
  /** A mono WAV. */
  blob: Blob;
  /** Seconds. */
  duration: number;
}

export interface Capture {
  /** The recording until now. */
  recorded(): Recording | undefined;
  /** Ends the capture and answers what was recorded; nothing when it was too short. */
  finish(): Recording | undefined;
}

interface CaptureOptions {
  maxSeconds: number;
  /** The limit is reached. The capture goes on until it is finished. */
  onFull: () => void;
  /** Ends it at any time, also while the system still opens the device. */
  signal: AbortSignal;
}

/** A busy page hears late that the limit is reached, and the services refuse what is longer. */
function recordingOf(blocks: Int16Array<ArrayBuffer>[], maxFrames: number): Recording | undefined {
  const pieces = blocks.map((block, at) => block.subarray(0, Math.max(0, maxFrames - at * block.length)));
  const frames = pieces.reduce((sum, { length }) => sum + length, 0);
  return frames > 0 ? { blob: wavFile(pieces, sampleRate), duration: frames / sampleRate } : undefined;
}

/** Opens the microphone and records it in one channel. */
export async function captureMicrophone({ maxSeconds, onFull, signal }: CaptureOptions): Promise<Capture> {
  if (!navigator.mediaDevices?.getUserMedia) throw new Error('当前环境不支持录音');
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const context = new AudioContext({ sampleRate });
  function close() {
    for (const track of stream.getTracks()) track.stop();
    if (context.state !== 'closed') void context.close();
  }
  signal.addEventListener('abort', close);
  try {
    signal.throwIfAborted();
    await context.audioWorklet.addModule(gatherBlocks);
    signal.throwIfAborted();
    const maxFrames = Math.max(1, Math.floor(maxSeconds * sampleRate));
    const blocks: Int16Array<ArrayBuffer>[] = [];
    const gatherer = new AudioWorkletNode(context, 'gather-blocks', {
      channelCount: 1,
      channelCountMode: 'explicit',
    });
    gatherer.port.onmessage = ({ data }: MessageEvent<Float32Array>) => {
      blocks.push(toPcm16(data));
      if (blocks.length * data.length >= maxFrames) onFull();
    };
    // A node that leads nowhere isn't run. Its output is silent: the microphone isn't heard.
    context.createMediaStreamSource(stream).connect(gatherer).connect(context.destination);
    await context.resume();
    signal.throwIfAborted();
    const recorded = () => recordingOf(blocks, maxFrames);
    return {
      recorded,
      finish() {
        gatherer.port.onmessage = null;
        close();
        return recorded();
      },
    };
  } catch (error) {
    close();
    throw error;
  }
}

const failures: [names: string[], text: string][] = [
  [['NotAllowedError', 'PermissionDeniedError'], '麦克风被拒绝，请在系统设置里允许本应用使用麦克风后重试'],
  [['NotFoundError', 'DevicesNotFoundError'], '没有找到麦克风设备，请接入麦克风后重试'],
  [['NotReadableError', 'TrackStartError'], '麦克风被其它程序占用，关闭占用后重试'],
  [['OverconstrainedError'], '当前麦克风不支持所需的录音参数，请换一个输入设备'],
  [['SecurityError'], '当前环境不允许录音，请在桌面端应用内使用'],
];

export function microphoneFailure(error: unknown): string {
  const { name = '', message = '' } = error instanceof Error ? error : {};
  // macOS lists the program from which the studio was started.
  if (name === 'NotAllowedError' && platformHost.shell.platform === 'darwin')
    return '麦克风被拒绝，请在系统设置的“隐私与安全性 › 麦克风”里允许“终端”，再重新打开 Tavrel';
  const known = failures.find(([names]) => names.includes(name));
  return known?.[1] ?? (message ? `录音启动失败：${message}` : '录音启动失败，请重试');
}
