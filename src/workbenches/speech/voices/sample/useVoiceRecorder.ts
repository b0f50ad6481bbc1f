import { useCallback, useEffect, useRef, useState } from 'react';
import { type Capture, captureMicrophone, microphoneFailure, type Recording } from './captureMicrophone';

export const maxRecordingSeconds = 60;

export interface RecordedSample extends Recording {
  fileName: string;
}

interface Recorder {
  recording: boolean;
  /** Seconds. */
  elapsed: number;
  error: string | null;
  start(): void;
  /** Ends the recording and hands it over. */
  stop(): void;
  /** Ends the recording in the middle. */
  cancel(): void;
  /** The recording until now, while it goes on. */
  recorded(): RecordedSample | undefined;
  clearError(): void;
}

interface Session {
  /** Closes the microphone, also while the system still opens it. */
  closing: AbortController;
  capture?: Capture;
}

/** Records the microphone, at most once at a time, and only while it is enabled. */
export function useVoiceRecorder(
  /** `isWhole` is false when the user has left in the middle. */
  onRecorded: (sample: RecordedSample, isWhole: boolean) => void,
  { enabled = true, fileName = 'MyRecordVoice.wav', maxSeconds = maxRecordingSeconds } = {},
): Recorder {
  const [startedAt, setStartedAt] = useState<number>();
  const [elapsed, setElapsed] = useState(0);
  const [error, setError] = useState<string | null>(null);
  const session = useRef<Session>(undefined);
  const deliver = useRef(onRecorded);
  useEffect(() => {
    deliver.current = onRecorded;
  });

  const end = useCallback(
    (isWhole: boolean) => {
      const ended = session.current;
      session.current = undefined;
      setStartedAt(undefined);
      setElapsed(0);
      const recorded = ended?.capture?.finish();
      ended?.closing.abort();
      if (recorded) deliver.current({ ...recorded, fileName }, isWhole);
    },
    [fileName],
  );
  const stop = () => end(true);
  useEffect(() => (enabled ? () => end(false) : undefined), [enabled, end]);

  async function start() {
    if (session.current) return;
    const own: Session = { closing: new AbortController() };
    const { signal } = own.closing;
    session.current = own;
    setError(null);
    try {
      own.capture = await captureMicrophone({ maxSeconds, onFull: stop, signal });
      if (!signal.aborted) setStartedAt(Date.now());
    } catch (failure) {
      if (signal.aborted) return;
      stop();
      setError(microphoneFailure(failure));
    }
  }

  useEffect(() => {
    if (startedAt === undefined) return;
    const timer = setInterval(() => setElapsed((Date.now() - startedAt) / 1000), 200);
    return () => clearInterval(timer);
  }, [startedAt]);

  return {
    recording: startedAt !== undefined,
    elapsed,
    error,
    start: () => void start(),
    stop,
    cancel: () => end(false),
    recorded() {
      const recorded = session.current?.capture?.recorded();
      return recorded && { ...recorded, fileName };
    },
    clearError: () => setError(null),
  };
}
