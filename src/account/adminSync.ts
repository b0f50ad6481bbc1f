import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { callAdminApi } from '@/platform/adminApi';
import { readIdentitySource } from '@/platform/identity';
import { readLoginRecord } from './loginRecord';
import type { AccountUser } from './records';

const log = createLog('UserService');

interface AdminReply {
  success?: boolean;
  message?: string;
  error?: string;
}

/** Tells the admin back end who has logged in. Never fails. */
export async function syncUserToAdmin(user: AccountUser): Promise<void> {
  const identitySource = readIdentitySource();
  if (!identitySource) return log.info('syncUserToAdmin 跳过：无 identity 来源');
  log.info('开始同步用户到管理后台:', user.username);
  try {
    const reply = await callAdminApi<AdminReply | null>(
      'POST',
      '/api/users/sync',
      {
        api_id: user.apiId,
        username: user.username,
        display_name: user.display_name || user.username,
        email: user.email || '',
        role: 0,
        status: user.status || 1,
      },
      identitySource,
    );
    if (reply?.success) log.info('用户同步成功:', reply.message ?? '');
    else log.warn('用户同步返回失败:', reply?.error ?? '');
  } catch (error) {
    log.warn('同步用户到管理后台错误:', error);
  }
}

/** Adds an e-mail address to the account at the admin back end; the stored user stays as it is. */
export async function supplementEmail(email: string): Promise<{ success: boolean; message: string }> {
  const login = readLoginRecord();
  if (!login) return { success: false, message: '未找到登录信息' };
  const { apiId } = login.user;
  if (!apiId) return { success: false, message: '未找到用户ID' };
  try {
    const reply = await callAdminApi<AdminReply | null>(
      'POST',
      '/api/users/update-email',
      { api_id: apiId, email },
      readIdentitySource() || String(apiId),
    );
    if (reply?.success) return { success: true, message: reply.message || '邮箱补充成功' };
    return { success: false, message: reply?.error || reply?.message || '邮箱补充失败' };
  } catch (error) {
    return { success: false, message: errorMessage(error, '邮箱补充失败') };
  }
}
