import { spawn } from 'node:child_process';

export const noWatermark = '未检测到水印';

/** How the program speaks of a picture without a watermark. */
const saysNoWatermark =
  /no\s+(visible\s+)?watermark|watermark\s+(was\s+)?not\s+(found|detected)|未检测到水印/i;
const keptOutput = 4096;

export interface ToolRun {
  toolPath: string;
  inputPath: string;
  outputPath: string;
  timeoutMs: number;
  /** How long a killed program may take to go. */
  killGraceMs?: number;
}

/** Has the program write the picture without its watermark. */
export function runWatermarkTool({
  toolPath,
  inputPath,
  outputPath,
  timeoutMs,
  killGraceMs = 3000,
}: ToolRun): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(toolPath, ['-i', inputPath, '-o', outputPath, '-r', '-v'], { windowsHide: true });
    child.on('error', reject);
    // With too many files open there is no child to hear.
    if (!child.stdout) return;
    const heard = { stdout: '', stderr: '' };
    for (const stream of ['stdout', 'stderr'] as const) {
      child[stream].setEncoding('utf8').on('data', (text: string) => {
        heard[stream] = (heard[stream] + text).slice(0, keptOutput);
      });
    }
    let expired: Error | undefined;
    let grace: NodeJS.Timeout | undefined;
    const limit = setTimeout(() => {
      const failure = new Error(`去水印工具执行超时（${timeoutMs}ms）`);
      expired = failure;
      child.kill('SIGKILL');
      grace = setTimeout(() => reject(failure), killGraceMs);
    }, timeoutMs);
    const settle = (failure?: Error) => {
      clearTimeout(limit);
      clearTimeout(grace);
      if (expired ?? failure) reject(expired ?? failure);
      else resolve();
    };
    child.on('error', settle);
    // Programs that the tool has started may keep its output open.
    child.on('exit', () => expired && settle());
    child.on('close', (code, signal) => {
      if (code === 0) return settle();
      const complaint = heard.stderr.trim().slice(0, 500);
      if (saysNoWatermark.test(`${complaint}\n${heard.stdout}`)) return settle(new Error(noWatermark));
      const detail = complaint || (signal ? `signal ${signal}` : `exit code ${code ?? 'unknown'}`);
      settle(new Error(`去水印工具执行失败：${detail}`));
    });
  });
}
