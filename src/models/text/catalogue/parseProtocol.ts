/*
 * Reads the protocol part of a delivered model, keeping the fields it knows and logging most of
 * what it ignores. Simple fields are judged one by one, but the thinking levels are taken whole or
 * not at all. A problem never throws: the field is left out, and readers apply their own defaults.
 */
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { reasoningEfforts as knownEfforts, textModelApis } from '@/common/textProtocols';
import { type TextModelProtocol, thinkingFormats } from '@/platform/features/textModels';
import { knownText } from './readDelivered';

const log = createLog('text-models');

/** Why the levels of a model can't be offered. */
function effortProblem(efforts: unknown): string | undefined {
  if (!isRecord(efforts)) return 'protocol.reasoningEfforts 不是对象，已忽略';
  const levels = Object.entries(efforts);
  // The checks run one after another over all levels, so an unknown name is reported before a
  // missing value: `{ low: null, deep: 'x' }` complains about `deep`.
  for (const [level] of levels) {
    if (!knownText(knownEfforts, level)) return `未知推理档位"${level}"，已忽略整段 reasoningEfforts`;
  }
  for (const [level, value] of levels) {
    if (value === null && level !== 'off') {
      return `推理档位"${level}" 缺少线上写法（只有 off 可为 null），已忽略整段 reasoningEfforts`;
    }
  }
  for (const [level, value] of levels) {
    if (value !== null && (typeof value !== 'string' || value === '')) {
      return `推理档位"${level}" 的值必须是非空字符串，已忽略整段 reasoningEfforts`;
    }
  }
  // An empty object also ends here, as it has no level besides `off` either.
  return levels.some(([level]) => level !== 'off')
    ? undefined
    : 'reasoningEfforts 只声明了 off，没有任何可选思考档位，已忽略';
}

function readEfforts(efforts: unknown): TextModelProtocol['reasoningEfforts'] {
  if (efforts === undefined) return undefined;
  const problem = effortProblem(efforts);
  // The cast rests on `effortProblem` having checked each name and value. The delivered object
  // itself is passed on, not a copy.
  if (!problem) return efforts as TextModelProtocol['reasoningEfforts'];
  log.warn(problem);
  return undefined;
}

/** The usable fields of a delivered protocol; nothing when it has none. */
export function parseProtocol(value: unknown): TextModelProtocol | undefined {
  if (!isRecord(value)) return undefined;
  const api = knownText(textModelApis, value.api);
  // Only an unknown string is logged; an `api` of another type is dropped silently.
  // `thinkingFormat` below is logged whenever it is given but unknown, even as null.
  if (typeof value.api === 'string' && !api) {
    log.warn(`unknown protocol.api "${value.api}", fallback openai-chat`);
  }
  const efforts = readEfforts(value.reasoningEfforts);
  const thinkingFormat = knownText(thinkingFormats, value.thinkingFormat);
  if (value.thinkingFormat !== undefined && !thinkingFormat) {
    log.warn(`未知 protocol.thinkingFormat "${value.thinkingFormat}"，已忽略`);
  }
  // Spreading `false` or undefined adds no key, so the count of keys below tells whether anything
  // usable was found. Flags must be exactly `true`: a `thinking` of 1 is ignored.
  const protocol: TextModelProtocol = {
    ...(api && { api }),
    ...(value.thinking === true && { thinking: true }),
    ...(value.noExtraBody === true && { noExtraBody: true }),
    ...(efforts && { reasoningEfforts: efforts }),
    ...(thinkingFormat && { thinkingFormat }),
  };
  return Object.keys(protocol).length > 0 ? protocol : undefined;
}
