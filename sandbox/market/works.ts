import type { SandboxContext } from '../context';
import type { SandboxReply, SandboxRequest } from '../router';
import { succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';
import { auctionOfWork, openAuction, runAuctions } from './auctions';
import {
  categories,
  categoriesWithin,
  marketConfig,
  presetTopics,
  promptTypes,
  resaleCapPercent,
  topicId,
} from './catalogue';
import { askPayment, hasBought, paymentState, shownPayment } from './money';
import type { Work } from './records';
import { MarketRefusal } from './refusal';
import { changeWork, promptOf, submitWork } from './submissions';
import { createViews, favoriteId, mediumOf, type Views } from './views';

export interface MarketRequest extends SandboxRequest {
  user: number;
  views: Views;
}

type MarketHandler = (request: MarketRequest) => unknown;

/** The routes below `/api/mkt`, in the account's name. What a handler answers is the answer's data. */
export function createMarketRouter(context: SandboxContext) {
  const { router, site, market } = context;
  const { forAccount } = createAdminAccess(site);
  return (route: string, handler: MarketHandler) => {
    const [method, path] = route.split(' ');
    router.on(`${method} /api/mkt${path}`, async request => {
      let answer: Promise<unknown> | undefined;
      const refusal = forAccount((user): SandboxReply => {
        runAuctions(context);
        const asked = { ...request, user: user.id, views: createViews({ market, site }, user.id) };
        answer = (async () => handler(asked))();
        return {};
      })(request);
      return answer ? succeed((await answer) ?? null) : refusal;
    });
  };
}

/** A page of a list, as `page` and `page_size` ask for it. */
export function pageOf<Row, Shown>(rows: Row[], { query }: SandboxRequest, show: (row: Row) => Shown) {
  const size = Math.min(100, Number(query.get('page_size')) || 20);
  const first = (Math.max(1, Number(query.get('page'))) - 1) * size;
  return { items: rows.slice(first, first + size).map(show), total: rows.length };
}

const ranks: Record<string, (work: Work) => number> = {
  use: ({ stats }) => stats.use_count,
  fav: ({ stats }) => stats.fav_count,
  view: ({ stats }) => stats.view_count,
  recommended: ({ stats }) => stats.fav_count + stats.use_count,
  featured: ({ stats }) => 2 * stats.fav_count + stats.view_count,
};

const isOn = (value: string | undefined) => value !== undefined && !['0', 'false'].includes(value);

/** The works that pass a list's filters, in the order of its ranking. */
export function findWorks(works: Work[], { query, views }: MarketRequest): Work[] {
  const asked = (name: string) => query.get(name) || undefined;
  const [mode, type, category, tag] = ['mode', 'type_id', 'category_id', 'tag_id'].map(asked);
  const keyword = asked('kw')?.trim().toLowerCase();
  const within = category ? categoriesWithin(Number(category)) : [];
  const found = works.filter(
    work =>
      (!mode || work.mode === mode) &&
      (!type || work.type_id === Number(type)) &&
      (!category || within.includes(work.category_id ?? -1)) &&
      (!tag || work.topics.some(topic => String(topicId(topic)) === tag)) &&
      (!isOn(asked('hide_audio')) || work.mode !== 'audio') &&
      (!keyword ||
        `${work.title} ${work.intro} ${views.listingOf(work) === 'free' ? promptOf(work.chain) : ''}`
          .toLowerCase()
          .includes(keyword)),
  );
  const rank = ranks[asked('rank') ?? ''];
  return rank
    ? found.sort((a, b) => rank(b) - rank(a))
    : found.sort((a, b) => (b.publishedAt ?? b.createdAt) - (a.publishedAt ?? a.createdAt));
}

/** Browsing, submitting, listing and buying. */
export function addWorkRoutes(context: SandboxContext): void {
  const { market } = context;
  const on = createMarketRouter(context);

  function findWork({ params, views }: MarketRequest): Work {
    const work = market.works.get(params.id ?? '');
    if (!work || !views.maySee(work)) throw new MarketRefusal('NOT_FOUND', '作品不存在或已下架');
    return work;
  }
  function findOwnWork(request: MarketRequest): Work {
    const work = findWork(request);
    if (work.author !== request.user) throw new MarketRefusal('NOT_ENTITLED', '只能管理自己的作品');
    return work;
  }
  /** Approved works that were made with each work. */
  function resultsByWork(): Map<string, Work[]> {
    const results = new Map<string, Work[]>();
    for (const work of market.works.values()) {
      if (work.review !== 'approved' || work.isDeleted) continue;
      for (const id of new Set(work.madeWith)) results.set(id, [...(results.get(id) ?? []), work]);
    }
    return results;
  }

  on('GET /config', () => marketConfig);
  on('GET /categories', () => categories);
  on('GET /types', () => promptTypes);
  on('GET /topics', ({ query }) => {
    if (query.get('preset')) return presetTopics.map(name => ({ id: topicId(name), name }));
    const counts = new Map(presetTopics.map(name => [name, 0]));
    for (const { topics } of market.works.values())
      for (const name of topics) counts.set(name, (counts.get(name) ?? 0) + 1);
    const name = (query.get('name') ?? '').toLowerCase();
    return [...counts]
      .filter(([topic]) => topic.toLowerCase().includes(name))
      .sort((a, b) => b[1] - a[1])
      .slice(0, Number(query.get('limit')) || 10)
      .map(([topic, usage_count]) => ({ id: topicId(topic), name: topic, usage_count }));
  });

  on('GET /templates', request => {
    const { query, views } = request;
    const board = query.get('board') || 'free';
    const results = resultsByWork();
    const hidesUnused = isOn(query.get('hide_outcomeless_prompts') || undefined);
    const works = [...market.works.values()].filter(
      work =>
        views.isPublic(work) &&
        views.listingOf(work) === board &&
        !(hidesUnused && work.mode === 'prompt' && !results.has(work.id)),
    );
    return pageOf(findWorks(works, request), request, work =>
      views.item(work, query.get('rank') ?? 'latest', results.get(work.id)),
    );
  });
  on('GET /templates/:id', request => {
    const work = findWork(request);
    work.stats.view_count++;
    market.put('works', work);
    return request.views.detail(work, resultsByWork().get(work.id) ?? []);
  });
  on('GET /templates/:id/outcomes', request =>
    pageOf(resultsByWork().get(findWork(request).id) ?? [], request, request.views.outcome),
  );

  function findEntitled(request: MarketRequest): Work {
    const work = findWork(request);
    if (!request.views.hasFullAccess(work)) throw new MarketRefusal('NOT_ENTITLED', '成交后才能查看完整内容');
    return work;
  }
  on('GET /templates/:id/content', request => {
    const work = findEntitled(request);
    const { author_display_name } = request.views.item(work, 'latest');
    return { chain: work.chain, prompt_text: promptOf(work.chain), author_display_name };
  });
  on('GET /templates/:id/export', request => {
    const work = findEntitled(request);
    if (work.mode === 'prompt') return { kind: 'prompt', name: work.title, prompt: promptOf(work.chain) };
    const medium = mediumOf(work);
    return { kind: 'media', name: work.title, download_url: medium?.url, mime_type: medium?.type };
  });

  on('POST /templates', request => submitWork(context, request.user, request.json()));
  on('PUT /templates/:id', request => {
    const work = findOwnWork(request);
    const body = request.json();
    return 'chain' in body
      ? submitWork(context, request.user, body, work.id)
      : changeWork(market, work, body);
  });
  on('DELETE /templates/:id', request => {
    const work = findOwnWork(request);
    if (work.review !== 'rejected' && !work.isUnlisted) {
      throw new MarketRefusal('STILL_LISTED', '只有已驳回或已撤下的作品可以删除');
    }
    market.put('works', Object.assign(work, { isDeleted: true }));
  });
  on('POST /templates/:id/publish', request => {
    const work = findOwnWork(request);
    if (work.kind !== 'auction' || work.review !== 'approved') {
      throw new MarketRefusal('NOT_APPROVED', '作品还不能开竞价');
    }
    if (market.holdings.has(work.id)) throw new MarketRefusal('TRANSFERRED', '作品已被买断');
    const earlier = auctionOfWork(market, work.id);
    const isRunning = earlier?.status === 'open' || earlier?.status === 'deciding';
    return request.views.auction(isRunning ? earlier : openAuction(context, work));
  });
  for (const action of ['unlist', 'relist']) {
    on(`POST /templates/:id/${action}`, request => {
      const work = findOwnWork(request);
      if (work.kind !== 'free' || work.review !== 'approved') {
        throw new MarketRefusal('NOT_FREE', '只有已通过的免费分享可以上下架');
      }
      market.put('works', Object.assign(work, { isUnlisted: action === 'unlist' }));
      return { listing_status: work.isUnlisted ? 'unlisted' : 'listed' };
    });
  }
  on('POST /templates/:id/price', request => {
    const { price } = request.json<{ price?: unknown }>();
    const holding = market.holdings.get(request.params.id ?? '');
    if (holding?.owner !== request.user)
      throw new MarketRefusal('NOT_ENTITLED', '只有买断持有者可以定价转卖');
    if (!Number.isSafeInteger(price) || Number(price) < 1)
      throw new MarketRefusal('INVALID_PARAMS', '价格不正确');
    const cap = Math.round((holding.acquiredPrice * resaleCapPercent) / 100);
    if (Number(price) > cap) {
      throw new MarketRefusal('PRICE_ABOVE_CAP', `定价不能超过 ¥${(cap / 100).toFixed(2)}`);
    }
    market.put('holdings', Object.assign(holding, { price, resale: 'reviewing', rejectReason: undefined }));
    return request.views.holding(holding.id);
  });

  on('POST /templates/:id/order', request => {
    const { user, origin } = request;
    const work = findWork(request);
    const holding = market.holdings.get(work.id);
    if (hasBought(market, user, work.id)) throw new MarketRefusal('ALREADY_OWNED', '你已拥有这个作品');
    if (holding?.resale !== 'listed' || !holding.price)
      throw new MarketRefusal('NOT_FOR_SALE', '作品当前不在售');
    const payment = askPayment(market, { user, work: work.id, amount: holding.price });
    return { payment: shownPayment(payment, origin) };
  });
  on('GET /templates/:id/order', ({ user, params }) => {
    const orders = [...market.payments.values()].filter(one => one.user === user && one.work === params.id);
    return paymentState(orders.find(({ status }) => status === 'paid') ?? orders.at(-1));
  });

  on('GET /favorites', ({ user, views }) => ({
    items: [...market.favorites.values()]
      .filter(favorite => favorite.user === user)
      .reverse()
      .flatMap(favorite => {
        const work = market.works.get(favorite.work);
        if (!work) return [];
        const isAvailable = views.isPublic(work);
        return {
          id: work.id,
          template_id: work.id,
          title: work.title,
          type_slug: promptTypes.find(({ id }) => id === work.type_id)?.slug ?? null,
          prompt: isAvailable ? promptOf(work.chain) : null,
          cover_url: work.cover.poster ?? work.cover.url ?? null,
          model_group_name: work.model_group_name,
          unavailable: !isAvailable,
          unavailable_reason: isAvailable ? undefined : work.isDeleted ? 'deleted' : 'taken_down',
        };
      }),
  }));
  on('POST /favorites', request => {
    const id = String(request.json().template_id ?? '');
    const work = findWork({ ...request, params: { id } });
    if (work.mode !== 'prompt') throw new MarketRefusal('NOT_A_PROMPT', '只有文本提示词能收藏');
    const favorite = { id: favoriteId(request.user, id), user: request.user, work: id };
    if (market.favorites.has(favorite.id)) return;
    market.put('favorites', favorite);
    work.stats.fav_count++;
    market.put('works', work);
  });
  on('DELETE /favorites/:id', ({ user, params }) => {
    const id = favoriteId(user, params.id ?? '');
    const work = market.works.get(params.id ?? '');
    if (!market.favorites.has(id)) return;
    market.remove('favorites', id);
    if (work) market.put('works', { ...work, stats: { ...work.stats, fav_count: work.stats.fav_count - 1 } });
  });
}
