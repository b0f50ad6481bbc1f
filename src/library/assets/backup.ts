import { downloadBlob } from '@/common/downloadBlob';
import { toast } from '@/kit/dialogs/toast';
import type { ImportReport } from '@/storage/library/importLibrary';
import { handleExportAssets, handleImportAssets } from '../items/changeAssets';

const shownErrors = 5;

export async function backUpLibrary(): Promise<void> {
  try {
    const backup = new Blob([await handleExportAssets()], { type: 'application/json' });
    await downloadBlob(backup, `assets-backup-${new Date().toISOString().slice(0, 10)}.json`);
    toast.info('备份里只有资产清单，不含图片、视频和音频文件。请另外备份存储路径中的文件', 8000);
  } catch {
    toast.error('导出失败，请重试');
  }
}

export function describeImport({ success, kept = 0, failed, errors, missing }: ImportReport): string {
  const outcomes = [
    success > 0 && `成功导入 ${success} 个资产`,
    kept > 0 && `${kept} 个已在资产库中，保持不变`,
    failed > 0 && `失败 ${failed} 个`,
  ];
  const summary = success + kept > 0 ? outcomes.filter(Boolean).join('，') : '导入失败';
  const more = errors.length > shownErrors ? [`…还有 ${errors.length - shownErrors} 个错误`] : [];
  const left = missing ? [`其中 ${missing} 个的媒体文件不在这台电脑上，暂时无法显示`] : [];
  return [summary, ...left, ...errors.slice(0, shownErrors), ...more].join('\n');
}

export async function restoreLibrary(file: File): Promise<void> {
  try {
    const report = await handleImportAssets(await file.text());
    if (report.success + (report.kept ?? 0) > 0 && report.errors.length === 0) {
      if (report.missing) toast.warning(describeImport(report), 8000);
      else toast.success(describeImport(report));
    } else toast.error(describeImport(report), 6000);
  } catch {
    toast.error('导入失败，请重试');
  }
}
