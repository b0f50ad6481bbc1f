import { execFile, spawn } from 'node:child_process';
import { promisify } from 'node:util';

const runFile = promisify(execFile);

/**
 * Makes browsers and dialogs on Linux speak Chinese where they can. Without a UTF-8 locale they lose the names of
 * files.
 */
export const chineseTexts = { LANGUAGE: 'zh_CN', LC_ALL: 'C.UTF-8' };

/** The program's output, without its last line break; nothing when it ended with a failure. */
export async function readOutput(
  program: string,
  args: string[],
  environment: Record<string, string> = {},
): Promise<string | undefined> {
  const options = {
    env: { ...process.env, ...chineseTexts, ...environment },
    maxBuffer: 1024 * 1024,
    windowsHide: true,
  };
  const running = runFile(program, args, options);
  // A dialog must not outlive the studio.
  const end = () => void running.child.kill();
  process.once('exit', end);
  try {
    const { stdout } = await running;
    return stdout.replace(/\r?\n$/, '');
  } catch (error) {
    // A number is the program's own answer, such as "cancelled"; anything else means that it didn't run.
    if (typeof (error as { code?: unknown }).code === 'number') return undefined;
    throw error;
  } finally {
    process.off('exit', end);
  }
}

/** A program that goes on by itself counts as started once it has run for so long without failing. */
const startedAfterMs = 3000;

/** Starts a program that the user goes on using. */
export function launch(
  program: string,
  args: string[],
  { ignoreExitCode = false, isVerbatim = false } = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const options = { detached: true, windowsVerbatimArguments: isVerbatim };
    const child = spawn(program, args, { ...options, stdio: 'ignore' });
    child.unref();
    const timer = setTimeout(resolve, startedAfterMs);
    timer.unref();
    child.on('error', reject);
    child.on('exit', code => {
      clearTimeout(timer);
      if (code === 0 || ignoreExitCode) resolve();
      else reject(new Error(`${program} failed (${code})`));
    });
  });
}

/** Windows PowerShell, wherever the PATH leads. Values reach the script as environment variables, never as its text. */
export function runPowerShell(script: string, values: Record<string, string> = {}) {
  const program = `${process.env.SystemRoot ?? 'C:\\Windows'}\\System32\\WindowsPowerShell\\v1.0\\powershell.exe`;
  const utf8 = '[Console]::OutputEncoding = [Text.Encoding]::UTF8; ';
  const args = [
    '-NoProfile',
    '-NonInteractive',
    '-STA',
    '-ExecutionPolicy',
    'Bypass',
    '-Command',
    utf8 + script,
  ];
  return readOutput(program, args, values);
}
