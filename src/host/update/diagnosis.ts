/*
 * Gathers evidence about an install that had no effect and writes it to the update log. The
 * listing of the releases folder comes first, on every system; only on Windows does a PowerShell
 * script follow, which looks at processes, security programs and system events. The script text is
 * constant and receives its values through environment variables. A failure in either step becomes
 * a log line instead of an error for the caller.
 */
import { execFile } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { basename, dirname, join, sep } from 'node:path';
import { errorMessage } from '@/common/errors';
import type { UpdateLog } from './updateLog';

/**
 * Process names without ".exe", as Get-Process expects them. They travel as one comma-separated
 * variable, so no name may contain a comma.
 */
const securityPrograms = [
  '360tray',
  '360sd',
  'ZhuDongFangYu',
  'HipsTray',
  'HipsDaemon',
  'QQPCTray',
  'QQPCRTP',
  'MsMpEng',
];

/** Copies of the studio that never ended, security software, and what the system noted about either. */
const script = `
[Console]::OutputEncoding = [Text.Encoding]::UTF8
function At($ms) { [DateTimeOffset]::FromUnixTimeMilliseconds([long]$ms).LocalDateTime }
Get-CimInstance Win32_Process |
  Where-Object { $_.ExecutablePath -eq ($env:TQ_INSTALL_DIR + $env:TQ_EXE_NAME) -and $_.CreationDate -lt (At $env:TQ_BOOT_MS) } |
  ForEach-Object { "left over: $($_.ProcessId) $($_.CreationDate)" }
Get-Process -Name ($env:TQ_SECURITY_NAMES -split ',') -ErrorAction SilentlyContinue |
  ForEach-Object { "security: $($_.Name)" }
Get-WinEvent -FilterHashtable @{ LogName = 'Application', 'System'; StartTime = (At $env:TQ_SINCE_MS) } -ErrorAction SilentlyContinue |
  Where-Object { $_.Message -match 'Tavrel' } | Select-Object -First 10 |
  ForEach-Object { "event: $($_.TimeCreated) $($_.ProviderName) $($_.Id)" }
exit 0`;

/**
 * One entry that can't be examined, perhaps because it vanished after the listing, replaces the
 * whole description with the error text.
 */
function describeUpdaterCache(folder: string): string {
  try {
    if (!existsSync(folder)) return `${folder} 不存在`;
    const entries = readdirSync(folder).map(name => `${name}(${statSync(join(folder, name)).size}B)`);
    return `${folder}：${entries.join(' ') || '空'}`;
  } catch (error) {
    return `读取失败：${errorMessage(error)}`;
  }
}

function runDiagnosisScript(variables: Record<string, string>, timeout: number): Promise<string> {
  // PowerShell takes an encoded command as Base64 of UTF-16LE text. This also avoids quoting a
  // script of several lines on the command line.
  const encoded = Buffer.from(script, 'utf16le').toString('base64');
  const words = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded];
  const options = {
    windowsHide: true,
    timeout,
    maxBuffer: 1024 * 1024,
    env: { ...process.env, ...variables },
  };
  // Running past the timeout or the output limit also arrives as an error. Only the first 300
  // characters of the error output are kept, to keep the log line short.
  return new Promise((resolve, reject) => {
    execFile('powershell.exe', words, options, (error, output, errors) =>
      error ? reject(new Error(`${error.message} ${errors.slice(0, 300)}`)) : resolve(output),
    );
  });
}

/** Writes into the update log what may have kept an install from taking effect. */
export async function diagnoseFailedInstall(attemptAt: number, releasesFolder: string, updateLog: UpdateLog) {
  updateLog('diagnose', `安装包缓存 ${describeUpdaterCache(releasesFolder)}`);
  if (process.platform !== 'win32') return;
  // The boot time is this process's start less one second, so its own processes don't count as
  // left over: after 60.4 seconds of uptime it lies 61.4 seconds back. Events are searched from
  // ten minutes before the attempt, never from before 1970.
  const variables = {
    TQ_INSTALL_DIR: dirname(process.execPath) + sep,
    TQ_EXE_NAME: basename(process.execPath),
    TQ_BOOT_MS: String(Date.now() - Math.round(process.uptime() * 1000) - 1000),
    TQ_SINCE_MS: String(Math.max(0, attemptAt - 600_000)),
    TQ_SECURITY_NAMES: securityPrograms.join(','),
  };
  await runDiagnosisScript(variables, 20_000).then(
    output => updateLog('diagnose', `残留进程 / 安全软件 / 系统事件：${output.trim() || '（无输出）'}`),
    error => updateLog('diagnose', `PowerShell 诊断失败：${errorMessage(error)}`),
  );
}
