/*
 * Builds example works from a running number, so the same number gives the same title, frame,
 * mode, price and counts on each run. For each number a picture is registered with the media store
 * and its address goes into the cover and, for images, the chain. A work on sale also gets a
 * second record: an auction, or a holding that lists it at a fixed price. These records point to
 * each other by id.
 */
import type { SandboxContext } from '../context';
import { auctionMs, categories, presetTopics, promptTypes } from './catalogue';
import type { Work, WorkMode } from './records';

const subjects = [
  '雨夜街头',
  '山间晨雾',
  '海边灯塔',
  '老城屋顶',
  '森林木屋',
  '雪地列车',
  '沙漠公路',
  '花市清晨',
  '玻璃温室',
  '港口吊车',
];
const manners = [
  '电影感打光',
  '胶片颗粒',
  '水墨写意',
  '低饱和冷调',
  '逆光剪影',
  '微距特写',
  '航拍俯视',
  '黏土定格',
];
const authors = ['林间', '阿渡', '小满', '北岸', '一页', '青禾', '半夏'];
/** As on a real plaza, widths and heights differ. */
const frames = [
  [480, 640, '3:4'],
  [480, 480, '1:1'],
  [480, 360, '4:3'],
  [360, 640, '9:16'],
  [480, 270, '16:9'],
  [480, 600, '4:5'],
] as const;

/**
 * Wraps round at the end of the list, so a number of any size fits. The list must not be empty.
 */
const pick = <Entry>(list: readonly Entry[], at: number): Entry => list[at % list.length] as Entry;

/** Puts works of invented authors on the plaza: free ones and prompts, some at a fixed price, some in an auction. */
export function fillPlaza({ market, media }: SandboxContext, origin: string, count: number): void {
  const modes: WorkMode[] = ['prompt', 'image', 'image', 'prompt', 'image'];
  // Counting goes on from the works already there, so a later call makes new titles: after 48
  // works the next is numbered 49.
  const first = market.works.size;
  const now = Date.now();
  for (let at = first; at < first + count; at++) {
    // The subject changes with each work and the manner after ten, which gives 80 pairs before
    // they repeat. The number at the end keeps titles apart after that.
    const title = `${pick(subjects, at)} · ${pick(manners, Math.floor(at / subjects.length))} ${at + 1}`;
    const prompt = `${title}，${pick(manners, at + 3)}，细节丰富`;
    const mode = pick(modes, at);
    const [width, height, aspectRatio] = pick(frames, at * 7);
    const url = media.add(origin, 'jpeg', 'picture', {
      width,
      height,
      prompt: title,
      references: 0,
      format: 'jpeg',
    });
    // Prompts are free. Images change their kind of sale every five works: 0 to 4 are free, 5 to 9
    // fixed, 10 to 14 in an auction, 15 to 19 free again.
    const sale = mode === 'prompt' ? 'free' : pick(['free', 'fixed', 'auction', 'free'], Math.floor(at / 5));
    const output = mode === 'prompt' ? undefined : { image: url };
    const id = market.newId('works');
    const node = { id: 'root', type: 'UNIVERSAL', mode: 'IMAGE', position: { x: 0, y: 0 } };
    const data = {
      name: title,
      prompt,
      apiModel: 'parlo-image-2-lp',
      ...(output && { aspectRatio, output }),
    };
    const chain = {
      version: 1,
      rootNodeId: 'root',
      mode: 'IMAGE',
      nodes: [{ ...node, data }],
      connections: [],
      assets: output ? [{ role: 'output', nodeId: 'root', cosUrl: url }] : [],
    };
    // Author 0 stands for nobody with an account, so the shown name is stored here. Works at a
    // fixed price also count as kind "auction". A higher number means an older work, by a minute
    // each.
    const work: Work = {
      id,
      author: 0,
      authorName: pick(authors, at),
      kind: sale === 'free' ? 'free' : 'auction',
      mode,
      type_id: mode === 'prompt' ? pick(promptTypes, at).id : null,
      category_id: pick(categories, at).id,
      title,
      author_note: '练习环境的示例作品',
      intro: `示例作品 #${pick(presetTopics, at)}`,
      content_hash: '',
      chain,
      madeWith: [],
      cover: { url, width, height },
      model_group_name: 'gpt-image-2',
      params_summary: null,
      topics: [pick(presetTopics, at)],
      review: 'approved',
      createdAt: now - at * 60_000,
      publishedAt: now - at * 60_000,
      stats: { use_count: (at * 37) % 900, fav_count: (at * 53) % 400, view_count: (at * 91) % 5000 },
    };
    if (sale === 'auction') {
      const auction = market.newId('auctions');
      // The auctions end at different times, the first of them in an hour.
      const endsAt = now + 3_600_000 + ((at * 7_919_000) % auctionMs);
      // For work 11, 87,109,000 ms and the first hour give an end about 25 hours from now.
      market.put('auctions', { id: auction, work: id, seller: 0, status: 'open', endsAt });
      work.auction = auction;
    }
    if (sale === 'fixed') {
      // Prices run from 100 to 9990 fen in steps of ten; work 6 costs 100 + 780 = 880.
      const price = 100 + ((at * 130) % 9900);
      const resale = { resale: 'listed', price, soldCount: 0, sellerNet: 0 } as const;
      // The holding has the work's own id, because a purchase looks it up by that, and it must be
      // "listed" to be sold.
      market.put('holdings', { id, owner: 0, acquiredPrice: price, acquiredAt: now, ...resale });
    }
    market.put('works', work);
  }
}
