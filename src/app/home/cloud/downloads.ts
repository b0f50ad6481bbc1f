/*
 * Runs the downloads chosen in the cloud panel, reports their progress and tells the outcome in
 * toasts; it also formats project sizes.
 */
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import type { ProjectSync } from '@/projects/cloud/projectSync';
import type { CloudProjectEntry, Decide } from '@/projects/cloud/records';
import { codeText } from './codeTexts';

const log = createLog('CloudProjectsModal');

export interface DownloadProgress {
  text: string;
  /** Absent while the end can't be told. */
  percent?: number;
}

/**
 * 1,572,864 bytes give "1.5 MB". Below one megabyte the size is in whole KB and at least 1, so 300
 * bytes read "1 KB", not "0 KB".
 */
export function formatBodySize(bytes: number): string {
  const megabyte = 1024 * 1024;
  return bytes >= megabyte
    ? `${(bytes / megabyte).toFixed(1)} MB`
    : `${Math.max(1, Math.round(bytes / 1024))} KB`;
}

/** Downloads the projects one after the other; a failure doesn't stop the rest. */
export async function downloadProjects(
  entries: readonly Pick<CloudProjectEntry, 'id' | 'name'>[],
  { download }: Pick<ProjectSync, 'download'>,
  decide: Decide,
  show: (progress: DownloadProgress) => void,
): Promise<void> {
  let count = 0;
  for (const entry of entries) {
    const doing = `正在下载「${entry.name}」`;
    show({ text: `准备下载「${entry.name}」` });
    // A total of 0 yields text without a percentage, which also avoids dividing by zero. A thrown
    // error is logged and leaves the answer undefined, so the next line reports it with the
    // general text.
    const answer = await download(entry, decide, (done, total) =>
      show(
        total > 0 ? { text: `${doing} ${done}/${total}`, percent: (done / total) * 100 } : { text: doing },
      ),
    ).catch(error => void log.error('下载异常', error));
    if (!answer?.ok) toast.error(`下载失败：${entry.name}（${codeText(answer?.code)}）`);
    else if (answer.data) count++;
  }
  if (count > 0) toast.success(`已下载 ${count} 个项目`);
}
