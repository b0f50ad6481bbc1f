import { parse } from 'yaml';
import { isNoAddress, normalizeEndpoint } from '@/account/apiKeys';
import { installationAddresses } from '@/common/installation';
import { isRecord } from '@/common/isRecord';
import { trimmedText } from '@/common/texts';
import { toModelMap } from '@/models/ark/moderation';
import { type OverseasTosConfig, toOverseasTosConfig } from '@/models/ark/overseasStorage';

/** One file that fills all of the Ark settings. */
export interface ArkConfigFile {
  apiKey: string;
  endpoint: string;
  tos: OverseasTosConfig | null;
  contentModeration: boolean;
  unmoderatedModels: Map<string, string> | null;
}

function readDocument(text: string): unknown {
  try {
    return parse(text);
  } catch {
    throw new Error('配置文件不是合法 YAML/JSON');
  }
}

/** Throws the first rule that the file breaks. */
export function parseArkConfigFile(text: string): ArkConfigFile {
  const file = readDocument(text);
  if (!isRecord(file)) throw new Error('配置文件顶层必须是键值对象');
  const apiKey = trimmedText(file.apiKey);
  const endpoint = trimmedText(file.endpoint);
  const tos = file.tos ?? null;
  const contentModeration = file.contentModeration ?? false;
  const models = file.unmoderatedModels ?? {};
  if (!apiKey) throw new Error('配置文件缺少 apiKey');
  if (isNoAddress(endpoint)) throw new Error('配置文件 endpoint 字段必须以 http:// 或 https:// 开头');
  if (tos !== null && !isRecord(tos)) throw new Error('配置文件 tos 字段必须是对象');
  if (typeof contentModeration !== 'boolean')
    throw new Error('配置文件 contentModeration 字段必须是 true/false');
  if (!isRecord(models)) throw new Error('配置文件 unmoderatedModels 字段必须是「模型 ID → 接入点 ID」对象');
  const map = toModelMap(models);
  if (!contentModeration && map.size === 0) {
    throw new Error(
      '关闭内容审核需要 unmoderatedModels 映射（标准模型 ID → 无审核接入点 ID），或显式设置 contentModeration: true',
    );
  }
  return {
    apiKey,
    endpoint: normalizeEndpoint(endpoint, installationAddresses().arkOverseasBase),
    tos: tos && toOverseasTosConfig(tos),
    contentModeration,
    unmoderatedModels: map.size > 0 ? map : null,
  };
}
