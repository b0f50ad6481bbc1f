import type { FailureCause } from '../transport/failure';

/** The words before the "：" of a translated error, each with the class in which telemetry counts the failure. */
export const errorCategories = {
  /** The class follows from the failure itself. */
  渠道错误: undefined,
  账户额度: 'QUOTA',
  密钥错误: 'AUTH',
  内容审核: 'CONTENT',
  素材错误: 'MEDIA',
  参数错误: 'PARAMS',
  网络错误: 'NETWORK',
} as const;

export type ErrorCategory = keyof typeof errorCategories;

export const isErrorCategory = (text: unknown): text is ErrorCategory =>
  typeof text === 'string' && Object.hasOwn(errorCategories, text);

/** Turns an upstream's failure into a text for the user. */
export interface ErrorRule {
  id: string;
  /** The source of a regular expression. */
  match: string;
  /** "i" when missing. */
  flags?: string;
  category: ErrorCategory;
  /** The cause of such failures in the studio's own terms; see `Failure`. */
  cause?: FailureCause;
  /** The user's text, in Chinese, which names the next step. */
  message: string;
  /** Match the error code instead of the message. */
  on?: 'code' | 'text';
  /** Tried after all others; a readable sentence of the upstream takes the place of its message. */
  generic?: boolean;
  /** The rule passes over failures whose inner status says that the request itself was wrong. */
  skipWhenClientError?: boolean;
  /** The rule passes over answers with the status 429: see `speaksFor`. */
  skipWhenBusy?: boolean;
  disabled?: boolean;
  /** The advice behind "查看解决方案". */
  solution?: string;
  /** A text that the rule is written for. */
  sample?: string;
}

const ownBalance = /余额|欠费|balance|(user|用户).{0,4}(quota|额度)|free trial/i;

/**
 * Services that are asked by too many at once say "quota exceeded" too, with the status 429. It is about the user's own
 * money only where they say so.
 */
export function speaksFor({ skipWhenBusy }: Pick<ErrorRule, 'skipWhenBusy'>, status: unknown, said: string) {
  const isBusy = status === 429 || /^(?:HTTP )?429\b/.test(said);
  return !(skipWhenBusy && isBusy && !ownBalance.test(said));
}

/** Names of the services behind the gateways, which users never chose. */
export const builtInVendors: readonly string[] = [
  'RunningHub',
  'Volcengine',
  'VolcArk',
  '火山引擎',
  '火山方舟',
  'DashScope',
  'AliBailian',
  '阿里百炼',
];

export const builtInRules: readonly ErrorRule[] = [
  {
    // The three that users with an own key meet first. Their statuses mean something else elsewhere.
    id: 'account-overdue-code',
    on: 'code',
    match: '^(AccountOverdueError|SetLimitExceeded)$',
    category: '账户额度',
    cause: 'money',
    message: '余额或免费额度不足，请充值后重试',
  },
  {
    id: 'model-not-open-code',
    on: 'code',
    match: '^(ModelNotOpen|InvalidEndpointOrModel|AccessDenied\\.Unpurchased|Model\\.AccessDenied)',
    category: '渠道错误',
    cause: 'notOpen',
    message: '这个模型暂时不可用，请更换模型或稍后重试',
  },
  {
    // This rule stands before those about quotas: services that are asked too often say "quota exceeded" too.
    id: 'rate-limited-code',
    on: 'code',
    match: '^throttling|^limit_|rate_?limit',
    category: '渠道错误',
    cause: 'tooFast',
    message: '系统繁忙，请稍后再试或更换其他能力！',
  },
  {
    id: 'insufficient-quota-code',
    on: 'code',
    match: 'insufficient.*(quota|balance|credit)|quota.*(exceeded|exhausted)|arrearage|billing|freetieronly',
    category: '账户额度',
    cause: 'money',
    skipWhenBusy: true,
    message: '余额不足，请充值后重试',
  },
  {
    id: 'insufficient-quota',
    match:
      '(insufficient|not enough|exhausted).{0,20}(quota|balance|credit)|(quota|balance|credits?) (is )?(not enough|insufficient|exceeded|exhausted)|(余额|额度|积分|配额)(不足|已用完|已用尽)|欠费',
    category: '账户额度',
    cause: 'money',
    skipWhenBusy: true,
    message: '余额不足，请充值后重试',
    sample: 'user quota is not enough',
  },
  {
    id: 'not-logged-in',
    match: '还没有登录|请先登录',
    category: '密钥错误',
    cause: 'login',
    message: '还没有登录，请登录后重试',
  },
  {
    id: 'missing-api-key',
    match: '(no|missing|未提供|未配置|缺少).{0,12}(api.?key|令牌|密钥)',
    category: '密钥错误',
    cause: 'login',
    message: '未配置 API Key，请在设置中填写',
  },
  {
    id: 'invalid-api-key-code',
    on: 'code',
    match: '^(invalid_api_key|invalid_token|authentication_error|unauthorized)$',
    category: '密钥错误',
    cause: 'login',
    message: '登录令牌无效或已过期，请退出重新登录；自己填写的 API Key 请在设置中更换；若仍失败请联系客服',
  },
  {
    id: 'invalid-api-key',
    match:
      '(invalid|incorrect|expired|wrong).{0,12}(api.?key|token)|(api.?key|令牌|密钥).{0,8}(无效|过期|不存在|错误|not valid)|(无效|过期)的(令牌|密钥)|unauthorized',
    category: '密钥错误',
    cause: 'login',
    message: '登录令牌无效或已过期，请退出重新登录；自己填写的 API Key 请在设置中更换；若仍失败请联系客服',
  },
  {
    id: 'real-person-code',
    on: 'code',
    match: 'privacyinformation',
    category: '内容审核',
    cause: 'refused',
    message: '参考素材可能包含真人。请在参数中打开「包含人脸」，通过审核后再生成，或更换素材',
  },
  {
    id: 'content-review-code',
    on: 'code',
    match: 'moderation|sensitive|policy|content_filter|safety|nsfw|risk|datainspection',
    category: '内容审核',
    cause: 'refused',
    message: '内容未通过审核，请修改提示词或更换参考素材后重试',
  },
  {
    // "真人素材" are the studio's own words about material that is being reviewed already, and "识别人脸失败" those about a
    // film in which a real person is wanted.
    id: 'real-person',
    match: 'real (person|human)|privacyinformation|真人(?!素材)|人脸(?!失败).{0,12}(不|未|审核|限制)',
    category: '内容审核',
    cause: 'refused',
    message: '参考素材可能包含真人。请在参数中打开「包含人脸」，通过审核后再生成，或更换素材',
  },
  {
    id: 'content-review',
    match:
      'moderation|sensitive|policy ?violation|content.?polic|usage (guidelines|polic)|safety|risk control|guardrail|violat(e|es|ing|ion)\\b|nsfw|inappropriate|prohibited|copyright|could not generate (videos?|images?)|违规|敏感|审核(未|不)通过|版权',
    category: '内容审核',
    cause: 'refused',
    message: '内容未通过审核，请修改提示词或更换参考素材后重试',
    sample: 'Your request was rejected by the safety system',
  },
  {
    id: 'rate-limited-429',
    match: '^429\\b|rate.?limit|too many requests|请求(过于|太)频繁|并发.{0,6}(上限|超限|限制)',
    category: '渠道错误',
    cause: 'tooFast',
    message: '系统繁忙，请稍后再试或更换其他能力！',
  },
  {
    id: 'refused-voice',
    match:
      'no such voice|voice ?not ?found|\\bvoice\\b.{0,40}(not (exist|support)|invalid)|invalid.{0,12}\\bvoice\\b',
    category: '参数错误',
    cause: 'refused',
    message: '这个音色不能用于当前的生成方式，请换一个音色后重试',
    sample: 'Voice Sunny is not supported',
  },
  {
    // The service counts a Chinese character twice.
    id: 'speech-too-long',
    match: 'input length should be \\[0, 600\\]',
    category: '参数错误',
    cause: 'tooLarge',
    message: '文本过长，请缩短到 300 字以内再试',
    sample: 'Range of input length should be [0, 600]',
  },
  {
    id: 'no-channel',
    match:
      'no available channel|无可用渠道|model.{0,40}(not (found|exist|support)|unavailable)|模型.{0,20}(不存在|已下线|不可用)|未匹配任何 video',
    category: '渠道错误',
    cause: 'service',
    message: '这个模型暂时不可用，请更换模型或稍后重试',
    sample: 'no available channel for model',
  },
  {
    id: 'too-large',
    match: 'entity.?too.?large|payload too large|content too large',
    category: '素材错误',
    cause: 'tooLarge',
    message: '素材或内容太大，请压缩或减少后重试',
  },
  {
    id: 'unreadable-media',
    match:
      '(fail|unable|cannot|can.t|error).{0,30}(download|fetch|load|decode|read).{0,30}(image|video|audio|media|file|url)|(下载|读取|解析)(参考|输入|源)?(图片|视频|音频|素材)失败(?![：:])',
    category: '素材错误',
    message: '参考素材无法读取，请更换素材，或转换格式后重试',
  },
  {
    id: 'unsuitable-media',
    match:
      '(image|video|audio|picture|photo|frame)s?\\b.{0,40}(too (short|long|small|large|big|dark)|no (human|face|body|voice|person))|(input|reference|uploaded|first|last).(image|video|audio|frame)s?\\b.{0,60}(resolution|dimension|duration|ratio|pixel|format)',
    category: '素材错误',
    message: '参考素材不符合这个模型的要求，请更换或裁剪后重试',
  },
  {
    id: 'media-expired',
    match: '无法下载媒体: (401|403|404|410)',
    category: '素材错误',
    cause: 'expired',
    message: '媒体地址已失效，请重新生成或重新选择素材',
    sample: '无法下载媒体: 403',
  },
  {
    id: 'connection-lost',
    match:
      '(提交任务|上传素材|查询任务|请求)失败：|\\b(ECONN|ENOTFOUND|EAI_AGAIN|ENETUNREACH)|socket hang up|fetch failed|failed to fetch',
    category: '网络错误',
    message: '网络连接异常，请检查网络后重试',
    generic: true,
  },
  {
    id: 'upstream-timeout',
    match: 'time.?out|timed out|deadline exceeded|超时',
    category: '渠道错误',
    message: '请求超时，请稍后重试',
    generic: true,
  },
  {
    id: 'upstream-crash',
    match:
      'internal (server )?error|bad gateway|service unavailable|overloaded|unexpected (error|end)|服务(器)?(内部)?(错误|异常|繁忙)|is not valid json',
    category: '渠道错误',
    message: '服务繁忙，请稍后重试',
    generic: true,
    skipWhenClientError: true,
  },
  {
    id: 'invalid-parameter',
    match: 'invalid.{0,20}(param|argument|request|value|size|format)|(must|should) be|参数(错误|无效|不合法)',
    category: '参数错误',
    message: '生成参数不被支持，请调整比例、时长、分辨率或参考素材后重试',
    generic: true,
  },
];
