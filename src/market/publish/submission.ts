import { readablePromptText } from '@/canvas/model/mentions/parseMentions';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { readTemplateProvenance } from '@/canvas/model/templateProvenance';
import { canonicalJson } from '@/common/canonicalJson';
import { sha256OfText } from '@/common/contentHash';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { moveChainMedia } from '../chain/chainMedia';
import { type ChainNode, type ChainNodeData, type RecipeChain, recipeFields } from '../chain/records';
import type { MktWork, WorkMode } from '../records';
import type { CreatedWork } from '../requests/publish';
import { hostMedium } from './hostMedium';

/** For an auction after the review, or for everybody. */
export type SubmissionKind = 'sale' | 'share';

/** What a node remembers of its work on the plaza. */
export interface MktSubmission {
  templateId: string;
  reviewStatus: MktWork['review_status'];
  kind: SubmissionKind;
  at: number;
  listingStatus?: 'listed' | 'unlisted';
  takenDown?: boolean;
  /** A buyer owns it now. */
  transferred?: boolean;
  title?: string;
  /** By which the plaza finds its record. Earlier versions didn't keep it. */
  contentHash?: string;
}

const hashedFields = [...recipeFields, 'params'] as const;

/** By a fixed language: the machine's own would give one work several hashes. */
const order = new Intl.Collator('zh-CN');
const sorted = (views: object[]) =>
  views
    .map(view => ({ view, text: canonicalJson(view) }))
    .sort((a, b) => order.compare(a.text, b.text))
    .map(({ view }) => view);

type HashedChain = Pick<RecipeChain, 'version' | 'connections'> & {
  nodes: Pick<ChainNode, 'type' | 'mode' | 'data'>[];
};

/** The hash by which a recipe is known. Names, places and results don't count. */
export function computeContentHash({ version, nodes, connections }: HashedChain): Promise<string> {
  const nodeViews = nodes.map(({ type, mode = null, data }) => ({
    type,
    mode,
    data: {
      ...Object.fromEntries(hashedFields.map(field => [field, data[field] ?? null])),
      refImages: [...(data.refImages ?? [])].sort(),
    },
  }));
  const connectionViews = connections.map(({ source, target }) => ({ source, target }));
  const text = canonicalJson({ version, nodes: sorted(nodeViews), connections: sorted(connectionViews) });
  return sha256OfText(text);
}

/**
 * By which the plaza knows a work that is handed in again, as after a lost answer: it replaces the record. Another picture
 * of the same recipe is a work of its own.
 */
export const computeWorkHash = async (chain: RecipeChain, place: string): Promise<string> =>
  sha256OfText(canonicalJson([await computeContentHash(chain), place, rootOf(chain)?.data.output ?? null]));

/** The chain as others may read it: without the user's names for nodes and files, and without hidden marks in its prompts. */
export function readableChain(chain: RecipeChain): RecipeChain {
  const texts = ['prompt', 'originalPrompt'] as const;
  const readable = ({ name: _name, references, ...data }: ChainNodeData): ChainNodeData => {
    const given = texts.flatMap(field => {
      const text = data[field];
      return typeof text === 'string' ? [[field, readablePromptText(text)]] : [];
    });
    const nameless = references?.map(({ role: _role, ...reference }) => reference);
    return { ...data, ...(nameless && { references: nameless }), ...Object.fromEntries(given) };
  };
  return { ...chain, nodes: chain.nodes.map(node => ({ ...node, data: readable(node.data) })) };
}

/** Puts every medium where its buyers can read it. */
export const rehostChainMedia = (chain: RecipeChain) => moveChainMedia(chain, hostMedium);

/** What each node was made from: its author has a share in what follows. */
export function buildOrigins(chain: RecipeChain, nodes: readonly CanvasNode[]) {
  const live = new Map(nodes.map(node => [node.id, node]));
  return chain.nodes.map(({ id }) => {
    const node = live.get(id);
    const templateId = node && isContent(node) && readTemplateProvenance(node.data)?.templateId.trim();
    return templateId
      ? { node_id: id, kind: 'purchased', template_id: templateId }
      : { node_id: id, kind: 'generated', generation_ref: id };
  });
}

export const rootOf = ({ nodes, rootNodeId }: RecipeChain): ChainNode | undefined =>
  nodes.find(({ id }) => id === rootNodeId);

export function resolveUploadMode({ output = {} }: ChainNodeData = {}): WorkMode {
  if (output.video) return 'video';
  if (output.audio) return 'audio';
  return output.image || output.images?.length ? 'image' : 'prompt';
}

export function coverOf({ output = {} }: ChainNodeData = {}): string | null {
  return output.image ?? output.images?.[0] ?? output.video ?? output.audio ?? null;
}

export interface SubmissionForm {
  kind: SubmissionKind;
  title: string;
  categoryId: number | null;
  authorNote: string;
  intro: string;
}

export function getSubmissionGaps({ kind, title, categoryId, authorNote, intro }: SubmissionForm) {
  const missing = [
    !title.trim() && '标题',
    categoryId === null && '分类',
    kind === 'sale' && !authorNote.trim() && '作者寄语',
    kind === 'sale' && !intro.trim() && '项目介绍',
  ].filter(Boolean);
  const softWarnings = [
    authorNote.length > 200 && '作者寄语建议不超过 200 字',
    intro.length > 500 && '项目介绍建议不超过 500 字',
  ].filter(Boolean);
  return { missing, softWarnings };
}

const filled = (value: unknown) => (value ? String(value) : '');

/** By which model a work was made, as its buyers read it. */
export const modelNameOf = ({ modelName, apiModel }: ChainNodeData = {}) =>
  filled(modelName || getCatalogModel(filled(apiModel))?.name || apiModel);

export const summaryOf = ({ paramsSummary }: ChainNodeData = {}) => filled(paramsSummary) || null;

interface Payload extends SubmissionForm {
  chain: RecipeChain;
  contentHash: string;
  origins: ReturnType<typeof buildOrigins>;
  appVersion: string;
}

export function buildCreatePayload({ chain, ...form }: Payload) {
  const [note, intro] = [form.authorNote.trim(), form.intro.trim()];
  const data = rootOf(chain)?.data;
  return {
    listing_kind: form.kind === 'sale' ? 'auction' : 'free',
    mode: resolveUploadMode(data),
    type_id: null,
    category_id: form.categoryId,
    title: form.title.trim(),
    ...(note && { author_note: note }),
    ...(intro && { intro }),
    content_hash: form.contentHash,
    chain,
    origins: form.origins,
    cover_url: coverOf(data),
    model_group_name: modelNameOf(data),
    params_summary: summaryOf(data),
    app_version: form.appVersion,
  };
}

export const submissionOf = (
  work: CreatedWork,
  { kind, title }: SubmissionForm,
  contentHash: string,
  at: number,
): MktSubmission => ({
  title: title.trim(),
  contentHash,
  templateId: work.id,
  reviewStatus: work.review_status ?? 'pending',
  kind,
  at,
  listingStatus: work.review_status === 'approved' && kind === 'share' ? 'listed' : 'unlisted',
});
