export interface ShutdownOptions {
  runShutdownWork(): Promise<unknown>;
  quit(): void;
  markClosing(closing: true): void;
  setTimer?(callback: () => void, ms: number): unknown;
  clearTimer?(timer: unknown): void;
  /** Runs the callback on a later turn of the event loop. */
  defer?(callback: () => void): void;
  timeoutMs?: number;
}

/** Holds the first request to quit until the shutdown work has ended, or has taken too long. */
export function createShutdownController({
  runShutdownWork,
  quit,
  markClosing,
  setTimer = setTimeout,
  clearTimer = timer => clearTimeout(timer as NodeJS.Timeout),
  defer = setImmediate,
  timeoutMs = 8000,
}: ShutdownOptions) {
  let hasStarted = false;

  async function work() {
    let timer: unknown;
    const late = new Promise<void>(resolve => {
      timer = setTimer(resolve, timeoutMs);
    });
    try {
      await Promise.race([runShutdownWork(), late]);
    } catch {
      // A part that fails to stop in time must not keep the application open.
    }
    clearTimer(timer);
    defer(quit);
  }

  return {
    /** Whether this request is to be cancelled. */
    onBeforeQuit(): boolean {
      markClosing(true);
      if (hasStarted) return false;
      hasStarted = true;
      void work();
      return true;
    },
  };
}
