import type { TextModelApi } from '@/common/textProtocols';
import type { TextModelCatalog, TextModelEntry, TextModelScope } from '@/platform/features/textModels';
import { textModelScopes } from '@/platform/features/textModels';

const parloPrefix = 'parlo-';

/** The id that upstreams and the catalogue know; models of the maker's gateway carry a prefix before it. */
export const stripParloPrefix = (modelId: string) =>
  modelId.startsWith(parloPrefix) ? modelId.slice(parloPrefix.length) : modelId;

/** The id of the same model on the maker's gateway. */
export const addParloPrefix = (modelId: string) => parloPrefix + stripParloPrefix(modelId);

/** The places in which a model is offered. */
export const scopesOf = ({ scopes = [...textModelScopes] }: TextModelEntry): readonly TextModelScope[] =>
  scopes;

const offeredFor =
  (scope: TextModelScope) =>
  ({ models }: TextModelCatalog): TextModelEntry[] =>
    models.filter(model => model.enabled !== false && scopesOf(model).includes(scope));

export const listCanvasTextModels = offeredFor('canvas');
export const listChatTextModels = offeredFor('chat');
export const listAgentTextModels = offeredFor('qel');

export function findTextModel({ models }: TextModelCatalog, modelId: string): TextModelEntry | undefined {
  const bareId = stripParloPrefix(modelId);
  return models.find(({ id }) => id === bareId);
}

/** How to talk to a model. */
export interface ResolvedProtocol {
  api: TextModelApi;
  thinking: boolean;
  noExtraBody: boolean;
}

/** A model that the catalogue lacks is judged by its name. */
export function resolveTextProtocol(catalogue: TextModelCatalog, modelId: string): ResolvedProtocol {
  const model = findTextModel(catalogue, modelId);
  if (model) {
    const { api = 'openai-chat', thinking = false, noExtraBody = false } = model.protocol ?? {};
    return { api, thinking, noExtraBody };
  }
  const plain = { thinking: false, noExtraBody: false };
  const name = stripParloPrefix(modelId).toLowerCase();
  if (name.includes('gemini')) return { api: 'gemini', ...plain };
  if (name.includes('claude-')) return { api: 'anthropic', ...plain };
  return { api: 'openai-chat', ...plain, thinking: name.includes('thinking') };
}
