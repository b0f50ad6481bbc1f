/*
 * Renders a project's sync status as a small badge with an icon, a short text and a tooltip. A
 * table maps each status to its look, and describeSyncStatus adds media counts or the reason of an
 * error to the label.
 */
import {
  CloudAlert,
  CloudCheck,
  CloudDownload,
  CloudOff,
  CloudUpload,
  type LucideIcon,
  RefreshCw,
  UserLock,
} from 'lucide-react';
import type { ProjectSyncStatus } from '@/projects/cloud/records';
import styles from './badge.module.css';
import { codeText } from './codeTexts';

interface Look {
  label: string;
  icon: LucideIcon;
  tone?: 'ok' | 'busy' | 'warn' | 'err';
  /** For a status that counts media. */
  verb?: string;
}

/**
 * The Record type makes the compiler demand an entry for each status, so a new status can't be
 * left without a look.
 */
const looks: Record<ProjectSyncStatus['status'], Look> = {
  synced: { label: '已同步', icon: CloudCheck, tone: 'ok' },
  uploading: { label: '上传中', icon: CloudUpload, tone: 'busy', verb: '已上传' },
  syncing: { label: '同步中', icon: RefreshCw, tone: 'busy' },
  downloading: { label: '下载中', icon: CloudDownload, tone: 'busy', verb: '已下载' },
  cloudNewer: { label: '云端较新', icon: CloudDownload, tone: 'busy' },
  conflict: { label: '有冲突', icon: CloudAlert, tone: 'warn' },
  failed: { label: '同步失败', icon: CloudAlert, tone: 'err' },
  unknown: { label: '未连上云端', icon: CloudOff },
  foreign: { label: '其他账号', icon: UserLock },
};

function describeSyncStatus({ status, error, count, done }: ProjectSyncStatus) {
  const { label, verb } = looks[status];
  // A count of 0 is treated like a missing one, and the plain label is shown.
  const isCounting = Boolean(verb && count);
  // Compared with undefined because 0 done is real progress and must show as 0/5.
  const hasProgress = isCounting && done !== undefined;
  // An error takes the tooltip even when there is progress to tell.
  const detail = error ? codeText(error) : hasProgress && `${verb} ${done} / 共 ${count} 个`;
  // With uploading, count 5 and done 2, the text is "上传中 2/5" and the tooltip "上传中：已上传 2 / 共 5 个";
  // without done, the text is "上传中 5" and the tooltip only the label.
  return {
    text: isCounting ? `${label} ${hasProgress ? `${done}/` : ''}${count}` : label,
    tooltip: detail ? `${label}：${detail}` : label,
  };
}

export function ProjectSyncBadge({ view }: { view: ProjectSyncStatus }) {
  const { icon: Icon, tone } = looks[view.status];
  const { text, tooltip } = describeSyncStatus(view);
  return (
    <span className={styles.badge} data-tone={tone} title={tooltip}>
      <Icon size={14} aria-hidden />
      {text}
    </span>
  );
}
