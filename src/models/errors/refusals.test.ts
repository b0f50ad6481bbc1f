import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterAll, expect, test, vi } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { platformHost } from '@/platform/platformHost';
import { parseGeminiImageResponse } from '../image/gemini/parseReply';
import { readSeedreamImageResult } from '../image/seedream/request';
import { TaskFailedError } from '../tasks/taskFailedError';
import { markIfUnknown } from '../transport/deliveryOutcome';
import { buildHttpError } from '../transport/errors';
import { humanizeErrorText } from './errorText';
import { wayOutOf } from './waysOut';

/** What services commonly refuse, with the words and the button that the user gets. */

// Only there can he pay with a key of his own.
afterAll(enterDesktop().leave);

const { arkBase, dashScopeBase } = installationAddresses();
const bases = { gateway: 'https://gateway.test', ark: arkBase, aliyun: dashScopeBase };

const answered = (service: keyof typeof bases, status: number, message: string, code?: string) =>
  markIfUnknown(
    buildHttpError(
      'POST',
      `${bases[service]}/x`,
      status,
      '',
      JSON.stringify(service === 'aliyun' ? { code, message } : { error: { code, message } }),
    ),
  );
const task = (said: string) => new TaskFailedError(said);
const thrownBy = (read: () => unknown) => {
  try {
    return read();
  } catch (error) {
    return error;
  }
};
const gemini = (reply: object) => thrownBy(() => parseGeminiImageResponse(reply, { model: 'm' }));
const seedream = (reply: object) => thrownBy(() => readSeedreamImageResult(reply));

const reviewed = '内容审核：内容未通过审核，请修改提示词或更换参考素材后重试';
const busy = '渠道错误：系统繁忙，请稍后再试或更换其他能力！';
const unsuitable = '素材错误：参考素材不符合这个模型的要求，请更换或裁剪后重试';

test.each<[string, unknown, string | RegExp, string?]>([
  // Ark, with an own key
  [
    'ark: model not opened',
    answered('ark', 404, 'Your account has not activated the model x.', 'ModelNotOpen'),
    /火山方舟账户还没有开通这个模型/,
  ],
  [
    'ark: unknown name',
    answered(
      'ark',
      404,
      'The model or endpoint x does not exist or you do not have access to it.',
      'InvalidEndpointOrModel.NotFound',
    ),
    /还没有开通这个模型/,
  ],
  [
    'ark: in debt',
    answered(
      'ark',
      403,
      'The request failed because your account has an overdue balance.',
      'AccountOverdueError',
    ),
    /火山方舟账户余额或免费额度不足/,
  ],
  [
    'ark: free allowance used up',
    answered(
      'ark',
      429,
      'Your account has reached the set inference limit for the x model, and the model service has been paused.',
      'SetLimitExceeded',
    ),
    /火山方舟账户余额或免费额度不足/,
  ],
  [
    'ark: too fast',
    answered(
      'ark',
      429,
      'The requests per minute (RPM) limit has been exceeded.',
      'RateLimitExceeded.EndpointRPMExceeded',
    ),
    /请求过于频繁，被火山方舟限制/,
  ],
  [
    'ark: wrong key',
    answered('ark', 401, 'The API key in the request is missing or invalid.', 'AuthenticationError'),
    /火山方舟 API Key 无效/,
    '设置',
  ],
  // The gateways
  [
    'portrait',
    answered(
      'gateway',
      400,
      'The request failed because the input image may contain real person.',
      'InputImageSensitiveContentDetected.PrivacyInformation',
    ),
    /打开「包含人脸」/,
  ],
  [
    'film held back',
    task('OutputVideoSensitiveContentDetected: The output video may contain sensitive information.'),
    reviewed,
  ],
  ['Gemini: busy', answered('gateway', 429, 'Resource has been exhausted (e.g. check quota).'), busy],
  [
    'GPT: busy',
    answered(
      'gateway',
      429,
      'You exceeded your current quota, please check your plan.',
      'insufficient_quota',
    ),
    busy,
  ],
  [
    'own money',
    answered('gateway', 403, '用户额度不足, 剩余额度: 0', 'insufficient_user_quota'),
    /^账户额度/,
    '充值',
  ],
  ['own money with 429', answered('gateway', 429, 'user quota is not enough'), /^账户额度/, '充值'],
  ['wrong login', answered('gateway', 401, '无效的令牌'), /登录/, '登录'],
  ['proxy', answered('gateway', 403, 'Forbidden'), /检查网络代理/],
  ['model not allowed', answered('gateway', 403, '该令牌无权访问模型 gpt-5.5'), '该令牌无权访问模型 gpt-5.5'],
  [
    'overloaded',
    answered('gateway', 503, 'The model is overloaded. Please try again later.'),
    '渠道错误：服务繁忙，请稍后重试',
  ],
  [
    'lost in a crash',
    answered('gateway', 500, 'Internal error encountered.'),
    '服务繁忙，不确定是否已扣费。请先查看消费记录，再重试。',
    '消费记录',
  ],
  // Pictures that are answered with the status of a success
  ['Gemini: picture held back', gemini({ candidates: [{ finishReason: 'IMAGE_SAFETY' }] }), reviewed],
  ['Gemini: prompt held back', gemini({ promptFeedback: { blockReason: 'PROHIBITED_CONTENT' } }), reviewed],
  ['Gemini: no picture', gemini({ candidates: [{ finishReason: 'NO_IMAGE' }] }), /描述得更具体/],
  [
    'Seedream: held back',
    seedream({
      data: [{ error: { code: 'OutputImageSensitiveContentDetected', message: 'The request failed.' } }],
    }),
    reviewed,
  ],
  // Films
  ['可灵', task('Failure to pass the risk control system'), reviewed],
  [
    'Sora',
    task('This content may violate our guardrails concerning similarity to third-party content.'),
    reviewed,
  ],
  ['Veo', task('Veo could not generate videos based on the prompt provided.'), reviewed],
  ['Vidu', task('CreationPolicyViolation'), reviewed],
  [
    '阿里云: content',
    answered('aliyun', 400, 'Input data may contain inappropriate content.', 'DataInspectionFailed'),
    reviewed,
  ],
  ['阿里云: sound', task('audio too short!'), unsuitable],
  [
    '阿里云: nobody there',
    task('The input image has no human body. Please upload other image with single person.'),
    unsuitable,
  ],
  ['another reason', task('The seed is odd'), /^服务没有完成这次请求，请调整内容.*（The seed is odd）$/],
])('%s', (_, error, words, button) => {
  vi.spyOn(platformHost.capabilities, 'payments', 'get').mockReturnValue(true);
  const text = humanizeErrorText(error);
  if (typeof words === 'string') expect(text).toBe(words);
  else expect(text).toMatch(words);
  expect(wayOutOf(error)?.label).toBe(button);
});
