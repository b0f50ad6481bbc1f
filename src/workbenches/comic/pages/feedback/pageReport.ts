import { describeApiKeyForReport, type ReportIdentity } from '@/canvas/nodes/run/feedback/reportIdentity';
import { reportSections } from '@/canvas/nodes/run/feedback/reportSections';
import { maskSecrets } from '@/common/redact';
import { toast } from '@/kit/dialogs/toast';
import { writeClipboard } from '@/kit/writeClipboard';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { maskedError } from '@/models/errors/errorText';
import { version } from '../../../../../package.json';
import { currentComic } from '../../project/patch';
import type { ComicPage } from '../../records';
import { chosenImageModel } from '../drawing/imageModel';
import { pagePromptOf } from '../queue/drawPage';

interface PageReport extends ReportIdentity {
  page: Pick<ComicPage, 'pageNo' | 'error'>;
  modelLabel?: string;
  promptText?: string;
  appVersion?: string;
  /** Keeps the names of channels, for the maker's own support. Keys are always masked. */
  keepRaw?: boolean;
}

/** What a technician needs to know about a page that couldn't be drawn. */
export function buildPageReportText(report: PageReport): string {
  const { page, modelLabel, promptText, appVersion, keepRaw, userId, keyLabel } = report;
  const error = page.error ?? '';
  return reportSections([
    ['分镜页', `第 ${page.pageNo} 页`],
    ['原始错误', keepRaw ? maskSecrets(error) : maskedError(error)],
    ['生图模型', modelLabel],
    ['生图提示词', promptText],
    ['用户 ID', userId?.toString()],
    ['使用密钥', keyLabel],
    ['应用版本', appVersion],
  ]);
}

export const imageModelLabel = (nodeId: string): string => {
  const modelId = chosenImageModel(currentComic(nodeId));
  return getModelConfig(modelId)?.name ?? modelId;
};

export const pageReportText = (
  nodeId: string,
  page: ComicPage,
  options: Pick<PageReport, 'keepRaw' | 'appVersion'> = {},
): string =>
  buildPageReportText({
    page,
    modelLabel: imageModelLabel(nodeId),
    promptText: pagePromptOf(page, currentComic(nodeId)),
    ...describeApiKeyForReport('parlo'),
    ...options,
  });

export const copyPageError = (nodeId: string, page: ComicPage): Promise<void> =>
  writeClipboard(pageReportText(nodeId, page, { appVersion: version })).then(
    () => toast.success('已复制原始错误（供技术分析）'),
    () => toast.error('复制失败，请手动选择复制'),
  );
