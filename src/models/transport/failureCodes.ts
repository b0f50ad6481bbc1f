import type { RequestStage } from './errors';

interface CodeGroup {
  codes: readonly string[];
  /** Whose side the failure is on. */
  party: 'client-network' | 'service';
  /** The request can't have reached the other side. */
  undelivered: boolean;
  /** What happened and what the user can do about it; the stage's words stand before it. */
  text: string;
}

/** Low-level codes as they stand in the failure texts of Node, of the browser and of the host's HTTP client. */
const codeGroups: readonly CodeGroup[] = [
  {
    codes: [
      'ERR_INTERNET_DISCONNECTED',
      'ENETUNREACH',
      'ENETDOWN',
      'ERR_ADDRESS_UNREACHABLE',
      'EHOSTUNREACH',
    ],
    party: 'client-network',
    undelivered: true,
    text: '网络未连接，请检查网络后重试',
  },
  {
    codes: ['ENOTFOUND', 'EAI_AGAIN', 'ERR_NAME_NOT_RESOLVED'],
    party: 'client-network',
    undelivered: true,
    text: '域名解析失败，请检查网络或 DNS 设置后重试',
  },
  {
    codes: ['ERR_PROXY_CONNECTION_FAILED', 'ERR_TUNNEL_CONNECTION_FAILED'],
    party: 'client-network',
    undelivered: true,
    text: '代理连接失败，请检查代理设置后重试',
  },
  {
    codes: [
      'CERT_HAS_EXPIRED',
      'CERT_NOT_YET_VALID',
      'DEPTH_ZERO_SELF_SIGNED_CERT',
      'SELF_SIGNED_CERT_IN_CHAIN',
      'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
      'ERR_TLS_CERT_ALTNAME_INVALID',
      'ERR_CERT_DATE_INVALID',
      'ERR_CERT_AUTHORITY_INVALID',
    ],
    party: 'client-network',
    undelivered: true,
    text: '安全证书校验失败，请检查系统时间和代理设置后重试',
  },
  {
    codes: ['ECONNREFUSED', 'ERR_CONNECTION_REFUSED'],
    party: 'service',
    undelivered: true,
    text: '服务拒绝连接，请稍后重试',
  },
  {
    codes: ['UND_ERR_CONNECT_TIMEOUT', 'ERR_CONNECTION_TIMED_OUT'],
    party: 'client-network',
    undelivered: true,
    text: '连接服务超时，请检查网络后重试',
  },
  {
    codes: [
      'ETIMEDOUT',
      'ESOCKETTIMEDOUT',
      'UND_ERR_HEADERS_TIMEOUT',
      'UND_ERR_BODY_TIMEOUT',
      'ERR_TIMED_OUT',
      'TimeoutError',
    ],
    party: 'service',
    undelivered: false,
    text: '等待服务响应超时，请稍后重试',
  },
  {
    codes: [
      'ECONNRESET',
      'ECONNABORTED',
      'EPIPE',
      'UND_ERR_SOCKET',
      'ERR_CONNECTION_RESET',
      'ERR_CONNECTION_CLOSED',
      'ERR_EMPTY_RESPONSE',
      'ERR_NETWORK_CHANGED',
    ],
    party: 'client-network',
    undelivered: false,
    text: '网络连接中断，请检查网络后重试',
  },
];

const groupOfCode = new Map(codeGroups.flatMap(group => group.codes.map(code => [code, group] as const)));
const anyCode = new RegExp(`(?<![A-Za-z0-9_])(?:${[...groupOfCode.keys()].join('|')})(?![A-Za-z0-9_])`);

/** The low-level network or system code that a raw failure text names. */
export function lowLevelErrorCode(text: string): string | undefined {
  // Only while connecting does a time-out prove that nothing was sent.
  if (text.includes('connect ETIMEDOUT')) return 'UND_ERR_CONNECT_TIMEOUT';
  if (text.startsWith('请求超时')) return 'ETIMEDOUT';
  return anyCode.exec(text)?.[0];
}

/** Whether a failure with this code proves that the request never reached the other side. */
export function provesNoDelivery(code: string): boolean {
  return groupOfCode.get(code)?.undelivered ?? false;
}

export type ErrorParty = 'client-network' | 'service' | 'unknown';

/** Whose side a failure is on. A reply of any status proves that the user's network worked. */
export function errorParty({ code, status }: { code?: string; status?: number }): ErrorParty {
  if (status !== undefined) return 'service';
  return (code !== undefined && groupOfCode.get(code)?.party) || 'unknown';
}

const stageWords: Record<RequestStage, string> = {
  upload: '上传素材',
  submit: '提交任务',
  poll: '查询任务',
};

/** What the user reads when no reply came. */
export function transportMessage(stage: RequestStage | undefined, code: string): string {
  const words = stage ? `${stageWords[stage]}失败：` : '请求失败：';
  if (code === 'PLATFORM_UNSUPPORTED') return `${words}当前版本不支持此操作，请使用桌面客户端`;
  return words + (groupOfCode.get(code)?.text ?? '无法连接服务，请检查网络后重试');
}

/** The step that failed, read back from the text of a transport failure. */
export function failureStepLabel(text: string): string | undefined {
  return Object.values(stageWords).find(words => text.includes(`${words}失败：`));
}
