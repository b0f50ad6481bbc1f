/*
 * Turns a delivered catalogue of unknown shape into a typed one, dropping what is unusable piece
 * by piece instead of refusing the whole. Each entry is read field by field, with unusable fields
 * left out, and is lost only without an id or name. The cleaned result must still have a default
 * model that can chat; otherwise the built-in catalogue is returned.
 */
import { withoutUndefined } from '@/canvas/model/nodeData';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { usableText } from '@/common/texts';
import {
  defaultTextModelCatalog,
  type TextModelCapabilities,
  type TextModelCatalog,
  type TextModelEntry,
  textModelScopes,
} from '@/platform/features/textModels';
import { scopesOf } from './models';
import { parseProtocol } from './parseProtocol';
import { knownText, pickFields } from './readDelivered';

const log = createLog('text-models');

const supports = ['image', 'video', 'audio', 'pdf', 'documents'];
const limits = ['maxFileSize', 'maxImageSize', 'maxVideoSize', 'maxDuration'];
const formats = ['images', 'videos', 'audio', 'documents'];

const readBoolean = (value: unknown) => (typeof value === 'boolean' ? value : undefined);
/**
 * Zero is a valid limit. Negative numbers and NaN fail the comparison and count as not given.
 */
const readLimit = (value: unknown) => (typeof value === 'number' && value >= 0 ? value : undefined);

/**
 * Keeps the strings of a mixed list: `['.png', 3]` gives `['.png']`. A list with none left reads
 * as not given.
 */
function readTexts(value: unknown): string[] | undefined {
  const texts = Array.isArray(value) ? value.filter(item => typeof item === 'string') : [];
  return texts.length > 0 ? texts : undefined;
}

function parseCapabilities(value: unknown): TextModelCapabilities | undefined {
  if (!isRecord(value)) return undefined;
  const parts = withoutUndefined({
    supports: pickFields(value.supports, supports, readBoolean),
    limits: pickFields(value.limits, limits, readLimit),
    acceptedFormats: pickFields(value.acceptedFormats, formats, readTexts),
  });
  return Object.keys(parts).length > 0 ? parts : undefined;
}

/** The agent runtime is younger than the first version, whose chat models were meant for it too. */
function parseScopes(value: unknown, version: number): TextModelEntry['scopes'] {
  // Undefined means no restriction: `scopesOf` then answers every scope. A list of unknown scopes
  // alone ends the same way as a missing one. In version 1, `['chat', 'moon']` becomes `['chat',
  // 'qel']`.
  if (!Array.isArray(value)) return undefined;
  const scopes = value.flatMap(scope => knownText(textModelScopes, scope) ?? []);
  if (version < 2 && scopes.includes('chat') && !scopes.includes('qel')) scopes.push('qel');
  return scopes.length > 0 ? scopes : undefined;
}

function parseEntry(value: unknown, version: number): TextModelEntry | undefined {
  if (!isRecord(value)) return undefined;
  const [id, name] = [usableText(value.id), usableText(value.name)];
  if (!id || !name) return undefined;
  // Only an explicit `false` is kept for `enabled`, since the listings treat anything else as
  // switched on.
  return withoutUndefined({
    id,
    name,
    description: usableText(value.description),
    brand: usableText(value.brand),
    scopes: parseScopes(value.scopes, version),
    enabled: value.enabled === false ? value.enabled : undefined,
    protocol: parseProtocol(value.protocol),
    capabilities: parseCapabilities(value.capabilities),
  });
}

/** Whether people could chat with what is offered. */
function canServe({ models, defaultChatModelId }: TextModelCatalog): boolean {
  // An empty default id finds no model, because `parseEntry` refuses entries without an id.
  const first = models.find(({ id }) => id === defaultChatModelId);
  return first !== undefined && first.enabled !== false && scopesOf(first).includes('chat');
}

/** The delivered catalogue without what is unusable in it; the built-in one when the rest can't serve. */
export function parseTextModelCatalog(value: unknown): TextModelCatalog {
  if (!isRecord(value) || !Array.isArray(value.models)) return defaultTextModelCatalog;
  // A missing or non-numeric version counts as the first, so `parseScopes` widens its chat models.
  const version = typeof value.version === 'number' ? value.version : 1;
  // The map keeps the delivered order and, with the check below, the first of two entries with one
  // id.
  const models = new Map<string, TextModelEntry>();
  for (const given of value.models) {
    const entry = parseEntry(given, version);
    if (entry && !models.has(entry.id)) models.set(entry.id, entry);
  }
  const catalogue = {
    version,
    defaultChatModelId: usableText(value.defaultChatModelId) ?? '',
    models: [...models.values()],
  };
  // Asked of the cleaned catalogue, so a default model whose entry was dropped above counts as
  // missing.
  if (canServe(catalogue)) return catalogue;
  log.warn('delivered config unusable, fallback to built-in default');
  return defaultTextModelCatalog;
}
