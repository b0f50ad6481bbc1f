import { sha256OfText } from '../contentHash';
import { isRecord } from '../isRecord';
import { reasoningEfforts, textModelApis } from '../textProtocols';
import { isFilledText } from '../texts';
import { noAgentFeatures, type QelStartParams } from './records';

function checkEfforts(efforts: unknown): string | null {
  if (!isRecord(efforts)) return '模型推理档位格式不正确';
  const levels = Object.entries(efforts);
  if (levels.length === 0) return '模型推理档位不能为空对象';
  for (const [level, wire] of levels) {
    if (!reasoningEfforts.some(known => known === level)) return `未知推理档位：${level}`;
    if (wire === null && level !== 'off') return `推理档位 ${level} 缺少线上写法`;
    if (wire !== null && !isFilledText(wire)) return `推理档位 ${level} 的值必须是非空字符串`;
  }
  return levels.some(([level]) => level !== 'off') ? null : '模型推理档位只有 off，没有可选思考档位';
}

function checkModel(model: unknown): string | null {
  if (!isRecord(model) || !isFilledText(model.id)) return '模型配置不合法';
  const { api, name, thinkingFormat, supportsImage, reasoningEfforts } = model;
  if (!textModelApis.some(known => known === api)) return `模型协议不合法：${api}`;
  // Both texts go into the file that decides what the agent may do.
  if (![name, thinkingFormat].every(text => text === undefined || typeof text === 'string'))
    return '模型配置不合法';
  if (supportsImage !== undefined && typeof supportsImage !== 'boolean') return 'supportsImage 必须是布尔值';
  return reasoningEfforts === undefined ? null : checkEfforts(reasoningEfforts);
}

/** Why the runtime can't be started with these; null when it can. */
export function checkQelStartParams(params: unknown): string | null {
  if (!isRecord(params)) return '启动参数格式错误';
  const { apiKey, gatewayBaseUrl, models, defaultModelId, shellEnabled, features, locale } = params;
  if (!isFilledText(apiKey)) return '缺少 API Key';
  if (!isFilledText(gatewayBaseUrl)) return '缺少网关地址';
  if (!URL.canParse(gatewayBaseUrl)) return '网关地址不是合法 URL';
  if (!Array.isArray(models) || models.length === 0) return '至少需要选择一个模型';
  for (const model of models) {
    const failure = checkModel(model);
    if (failure) return failure;
  }
  if (defaultModelId !== undefined && typeof defaultModelId !== 'string') return '启动参数格式错误';
  if (typeof shellEnabled !== 'boolean') return 'shellEnabled 必须是布尔值';
  if (features !== undefined) {
    if (!isRecord(features)) return 'features 必须是对象';
    for (const key of ['schedule', 'webSearch', 'devContext'])
      if (typeof features[key] !== 'boolean') return `features.${key} 必须是布尔值`;
  }
  return locale === 'zh' || locale === null ? null : 'locale 只能是 "zh" 或 null';
}

/** Changes with whatever would need another start. */
export async function qelConfigFingerprint(params: QelStartParams): Promise<string> {
  const { apiKey, gatewayBaseUrl, models, defaultModelId = '', shellEnabled } = params;
  const { schedule, webSearch, devContext } = params.features ?? noAgentFeatures;
  const facts = [
    'v2',
    gatewayBaseUrl,
    models.map(({ id }) => id),
    defaultModelId,
    shellEnabled,
    (await sha256OfText(apiKey)).slice(0, 16),
    [schedule, webSearch, devContext],
  ];
  return (await sha256OfText(JSON.stringify(facts))).slice(0, 12);
}
