/*
 * Turns what a studio sends into stored works and carries them through review. A submission or a
 * change is first checked against a schema, then against the work's auction and holding, and is
 * stored as pending. The review functions then settle the work, or only the price of a resale, and
 * notify the user concerned. All of them work on the rows of `market` and must `put` a row after
 * changing it, because only noted rows are saved.
 */
import { z } from 'zod';
import type { SandboxContext } from '../context';
import type { MediaShelf } from '../media/shelf';
import { notify } from '../site/notices';
import { auctionOfWork, passAuction } from './auctions';
import { categories, promptTypes, topicsOf } from './catalogue';
import type { Chain, Cover, Market, Work, WorkMode } from './records';
import { MarketRefusal } from './refusal';

const text = z.string().trim();
/**
 * Only http and https addresses pass. The message ends up in the refusal text that `check` builds.
 */
const medium = z.url({ protocol: /^https?$/, error: 'is no web address' });
const point = z.object({ x: z.number(), y: z.number() });

/**
 * Unknown fields of a node's data are kept, as the object is loose, but `output` is strict: an
 * unknown key there refuses the whole submission.
 */
const nodeData = z.looseObject({
  prompt: z.string().nullish(),
  originalPrompt: z.string().nullish(),
  refImages: z.array(medium).optional(),
  references: z.array(z.looseObject({ url: medium.nullish() })).optional(),
  output: z
    .strictObject({
      image: medium.optional(),
      images: z.array(medium).min(1).optional(),
      video: medium.optional(),
      audio: medium.optional(),
      thumbnail: medium.optional(),
    })
    .optional(),
});

/**
 * The two refinements ensure that exactly one node matches `rootNodeId`. The root's prompt and
 * output are later looked up by that id.
 */
const chain = z
  .strictObject({
    version: z.literal(1),
    rootNodeId: z.string().min(1),
    mode: z.string().min(1),
    nodes: z
      .array(
        z.strictObject({
          id: z.string().min(1),
          type: z.string(),
          mode: z.string().optional(),
          position: point,
          data: nodeData,
        }),
      )
      .min(1)
      .max(30),
    connections: z.array(
      z.strictObject({
        source: z.string(),
        target: z.string(),
        sourceHandle: z.string().nullable(),
        targetHandle: z.string().nullable(),
      }),
    ),
    assets: z.array(z.looseObject({ role: z.enum(['output', 'ref']), nodeId: z.string(), cosUrl: medium })),
  })
  .refine(
    ({ nodes }) => new Set(nodes.map(({ id }) => id)).size === nodes.length,
    'nodes: an id stands twice',
  )
  .refine(({ nodes, rootNodeId }) => nodes.some(({ id }) => id === rootNodeId), 'rootNodeId: is no node');

/**
 * `kind` selects the shape, and each shape is strict. Only a purchased origin has a `template_id`,
 * which `submitWork` collects into `madeWith`.
 */
const origin = z.discriminatedUnion('kind', [
  z.strictObject({ node_id: z.string(), kind: z.literal('purchased'), template_id: z.string().min(1) }),
  z.strictObject({ node_id: z.string(), kind: z.literal('generated'), generation_ref: z.string() }),
  z.strictObject({ node_id: z.string(), kind: z.literal('authored') }),
]);

/**
 * The value must be one of the catalogue's ids or an explicit null; leaving the field out is
 * refused.
 */
const typeId = z.literal(promptTypes.map(({ id }) => id)).nullable();
const categoryId = z.literal(categories.map(({ id }) => id)).nullable();

const newWork = z
  .strictObject({
    listing_kind: z.enum(['free', 'auction']),
    mode: z.enum(['image', 'video', 'audio', 'prompt']),
    type_id: typeId,
    category_id: categoryId,
    title: text.min(1),
    author_note: text.default(''),
    intro: text.default(''),
    content_hash: z.union([z.literal(''), z.hash('sha256')]),
    chain,
    origins: z.array(origin).min(1),
    cover_url: medium.nullable(),
    model_group_name: z.string(),
    params_summary: z.string().nullable(),
    app_version: z.string(),
  })
  .superRefine((work, check) => {
    // These rules span several fields. An auction needs both a note and an intro, whereas a free
    // work of mode "prompt" needs a type: with `type_id` null it is refused.
    const refuse = (field: string, message: string) =>
      check.addIssue({ code: 'custom', path: [field], message });
    if (work.listing_kind === 'auction') {
      if (!work.author_note) refuse('author_note', 'is missing');
      if (!work.intro) refuse('intro', 'is missing');
    } else if (work.mode === 'prompt' && !work.type_id) refuse('type_id', 'is missing');
  });

type NewWork = z.output<typeof newWork>;

/** The fields that an author can change of a work that was rejected or taken down. */
const changes = z.strictObject({
  title: text.min(1),
  category_id: categoryId,
  type_id: typeId,
  intro: text,
  author_note: text,
  resubmit_note: text.nullable(),
  prompt: text.min(1).optional(),
});

/**
 * Returns the parsed data and not the body, so that callers get trimmed texts and filled defaults.
 * It throws on the first failed parse, before a caller has changed anything.
 */
function check<Schema extends z.ZodType>(schema: Schema, body: unknown): z.output<Schema> {
  const { data, error } = schema.safeParse(body);
  if (error) throw new MarketRefusal('INVALID_PARAMS', `提交内容不完整：${z.prettifyError(error)}`);
  return data;
}

/** A small cover of known size, for pictures that lie here; a film gets a still. */
export async function coverOf(media: MediaShelf, mode: WorkMode, url: string | null): Promise<Cover> {
  const place = media.keepSent(url ?? undefined);
  // The ending of the address goes before the work's mode, so an .mp4 cover of an image work
  // counts as a film. The ending must be the last part of the address; otherwise the mode decides.
  const kind = /\.(mp4|webm|mov|m4v|mkv)$/i.test(url ?? '') ? 'video' : mode;
  // Without a stored picture, or for audio, the address is passed on as it is and the size stays
  // unknown.
  if (!url || !place || kind === 'audio') return { url: url ?? undefined };
  const origin = new URL(url).origin;
  const small = media.add(origin, 'jpg', 'cover', { source: place, isFilm: kind === 'video' });
  // A cover that can't be made or read doesn't stop the submission; the plain address is used
  // instead.
  const bytes = await media.read(new URL(small).pathname).catch(() => undefined);
  if (!bytes) return { url };
  const { default: sharp } = await import('sharp');
  const { width, height } = await sharp(bytes).metadata();
  // A film keeps its own address and gets the still as poster, while a picture's address is
  // replaced by the small one. Width and height are those of the small picture in both cases.
  return kind === 'video' ? { url, poster: small, width, height } : { url: small, width, height };
}

/**
 * `||` lets an empty prompt fall through to the original one, which `??` would not do.
 */
export const promptOf = ({ rootNodeId, nodes }: Chain): string => {
  const data = nodes.find(({ id }) => id === rootNodeId)?.data;
  return data?.prompt || data?.originalPrompt || '';
};

/** Refuses to change a work while money of others depends on it. */
function requireUnsold(market: Market, work: Work) {
  // A passed or cancelled auction doesn't block a change, but a holding does, whatever its resale
  // state.
  const auction = auctionOfWork(market, work.id);
  if (auction?.status === 'open' || auction?.status === 'deciding') {
    throw new MarketRefusal('AUCTION_RUNNING', '竞价进行中，暂时不能修改');
  }
  if (market.holdings.has(work.id)) throw new MarketRefusal('TRANSFERRED', '作品已被买断，不能再修改');
}

const answerOf = (work: Work, resubmitted: boolean, rejected: string[]) => ({
  id: work.id,
  review_status: work.review,
  resubmitted,
  rejected_tag_names: rejected,
});

/**
 * With `changedId`, the author's work of that id is replaced. Without it, a work by the same
 * author with the same content hash counts as the earlier version; if there is none, a new work is
 * made. Deleted works are not considered in either case.
 */
export async function submitWork(
  { market, media }: SandboxContext,
  author: number,
  body: unknown,
  changedId?: string,
) {
  const given: NewWork = check(newWork, body);
  const { topics, rejected } = topicsOf(`${given.intro} ${given.author_note}`);
  const cover = await coverOf(media, given.mode, given.cover_url);
  // Looked for after the wait: a submission that is sent twice at once must find the first.
  const earlier = [...market.works.values()].find(
    work =>
      work.author === author &&
      !work.isDeleted &&
      (changedId ? work.id === changedId : work.content_hash && work.content_hash === given.content_hash),
  );
  if (changedId && !earlier) throw new MarketRefusal('NOT_FOUND', '作品不存在');
  // From the search to `put` nothing is awaited, so no other request can come in between. An await
  // added here would let two equal submissions both miss each other.
  if (earlier) requireUnsold(market, earlier);
  // The row is built anew and replaces the earlier one as a whole. Id, creation and publishing
  // times, auction and stats are carried over; the old verdict, the time of a takedown and the
  // unlisted mark are left behind.
  const work: Work = {
    id: earlier?.id ?? market.newId('works'),
    author,
    kind: given.listing_kind,
    mode: given.mode,
    type_id: given.type_id,
    category_id: given.category_id,
    title: given.title,
    author_note: given.author_note,
    intro: given.intro,
    content_hash: given.content_hash,
    chain: given.chain as Chain,
    madeWith: given.origins.flatMap(one => (one.kind === 'purchased' ? one.template_id : [])),
    cover,
    model_group_name: given.model_group_name,
    params_summary: given.params_summary,
    topics,
    review: 'pending',
    createdAt: earlier?.createdAt ?? Date.now(),
    publishedAt: earlier?.publishedAt,
    auction: earlier?.auction,
    stats: earlier?.stats ?? { use_count: 0, fav_count: 0, view_count: 0 },
  };
  market.put('works', work);
  return answerOf(work, earlier !== undefined, rejected);
}

export function changeWork(market: Market, work: Work, body: unknown) {
  // `resubmit_note` is separated so that it isn't stored on the work, and `prompt` because it
  // belongs to the chain's root node. Both checks come before the first change, so a refusal
  // leaves the row untouched.
  const { prompt, resubmit_note: _, ...given } = check(changes, body);
  requireUnsold(market, work);
  const { topics, rejected } = topicsOf(`${given.intro} ${given.author_note}`);
  const root = work.chain.nodes.find(({ id }) => id === work.chain.rootNodeId);
  if (prompt && root) root.data.prompt = prompt;
  // The undefined values matter: they overwrite the old reason and takedown time, which would
  // otherwise stay beside the pending review.
  Object.assign(work, given, { topics, review: 'pending', rejectReason: undefined, takenDownAt: undefined });
  market.put('works', work);
  return answerOf(work, true, rejected);
}

/** Plays the marketplace's staff, who review a work or take it down. */
export function reviewWork(
  services: Pick<SandboxContext, 'market' | 'site'>,
  work: Work,
  outcome: 'approved' | 'rejected' | 'taken_down',
): void {
  const { market, site } = services;
  const now = Date.now();
  const isApproved = outcome === 'approved';
  const reason = outcome === 'rejected' ? '练习审核：请补充作品说明后重新提交' : '练习审核：作品已被下架';
  const auction = auctionOfWork(market, work.id);
  // A running auction is passed before the work itself is changed. Auctions that have already
  // ended are left as they are.
  if (!isApproved && auction && ['open', 'deciding'].includes(auction.status)) {
    passAuction(services, auction, 'admin_takedown');
  }
  // Approval publishes only free works. A work for auction gets no publishing time here, and a
  // time that is already set is kept, so a second approval doesn't move it.
  const isPublished = isApproved && work.kind === 'free';
  Object.assign(work, {
    review: isApproved ? 'approved' : 'rejected',
    reviewedAt: now,
    rejectReason: isApproved ? undefined : reason,
    takenDownAt: outcome === 'taken_down' ? now : undefined,
    publishedAt: work.publishedAt ?? (isPublished ? now : undefined),
  });
  market.put('works', work);
  // A refusal or takedown also ends the resale by the work's present owner. Approving the work
  // later doesn't bring the listing back.
  const holding = market.holdings.get(work.id);
  if (!isApproved && holding)
    market.put('holdings', { ...holding, resale: 'taken_down', rejectReason: reason });
  const title = { approved: '作品已通过审核', rejected: '作品未通过审核', taken_down: '作品已下架' }[outcome];
  const body = `《${work.title}》${isApproved ? (work.kind === 'free' ? '已经上架。' : '可以发布竞价了。') : `：${reason}`}`;
  notify(site, { userId: work.author, type: 'review', title, body, link: '/hub/works' });
}

/** The staff look at a resale's price only. */
export function reviewPrice(
  { market, site }: Pick<SandboxContext, 'market' | 'site'>,
  workId: string,
  isApproved: boolean,
): void {
  const holding = market.holdings.get(workId);
  // Only a price under review can be settled. A missing holding or a second call changes nothing
  // and sends no notice.
  if (holding?.resale !== 'reviewing') return;
  Object.assign(holding, {
    resale: isApproved ? 'listed' : 'rejected',
    rejectReason: isApproved ? undefined : '练习审核：定价与作品不符，请调整后重新提交',
  });
  market.put('holdings', holding);
  const title = isApproved ? '转卖定价已通过，作品已上架' : '转卖定价未通过';
  // The notice goes to the holding's owner, who set the price, and not to the work's author.
  notify(site, { userId: holding.owner, type: 'review', title, link: '/hub/trades' });
}
