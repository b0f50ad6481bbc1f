/**
 * Maps error codes of the cloud sync to short texts for the user; a code without an entry, or no
 * code at all, gets a general text saying that the cloud is unavailable for now.
 */
const texts: Record<string, string> = {
  LIST_ERROR: '读取列表出错',
  NETWORK_ERROR: '网络异常',
  TIMEOUT: '网络超时',
  BAD_RESPONSE: '云端返回了无法识别的内容',
  NO_IDENTITY: '还没有登录',
  INTROSPECT_REJECTED: '登录已失效，请重新登录',
  REV_CONFLICT: '与云端版本冲突',
  ID_CONFLICT: '云端项目编号冲突',
  ENCODE_FAILED: '整理项目内容失败',
  MEDIA_UPLOAD_FAILED: '有素材没能上传',
  PULL_BACKUP_FAILED: '本机版本备份失败',
  PULL_SKIPPED: '本机项目刚被修改',
  PROJECT_LOCKED: '项目正在另一个窗口编辑',
  PROJECT_BODY_TOO_LARGE: '项目超过云端大小上限',
  BODY_CORRUPT: '云端项目已损坏',
  QUOTA_EXCEEDED: '云端存储空间已满',
};

/** Why the cloud has failed, as the user reads it. */
export const codeText = (code: string | undefined): string => texts[code ?? ''] ?? '云端暂时不可用';
