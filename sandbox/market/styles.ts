/*
 * Serves a fixed catalogue of styles and keeps two id lists for each user, favourites and recent
 * ones. The catalogue is built once, when the module loads, and requests only read it. The lists
 * live on `site`, keyed by user id and holding bare style ids, which are looked up in the
 * catalogue again whenever a list is shown. Answers carry copies of the styles, with media
 * addresses made for the request's origin.
 */
import type { SandboxContext } from '../context';
import { succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';
import type { SiteUser } from '../site/state';

const names: Record<string, string[]> = {
  绘画: ['水墨写意', '透明水彩', '厚涂油画', '木版画', '彩铅速写', '工笔花鸟'],
  影像: ['胶片颗粒', '黑色电影', '银盐黑白', '霓虹夜色', '手持纪实', '定格动画'],
  设计: ['孟菲斯', '包豪斯', '极简线条', '像素艺术', '剪纸拼贴', '等距插画'],
};

/**
 * Ids count from 1 in key order, and the styles below number their categories in the same way, so
 * moving a key changes both together.
 */
const categories = Object.keys(names).map((name, at) => ({ id: at + 1, name, parent_id: null }));

interface Style {
  id: number;
  category: number;
  name: string;
  media_type: 'image' | 'video';
  author_name?: string;
  hot: number;
}

/** Three variations of each. */
const styles: Style[] = Object.values(names)
  .flatMap((list, category) => list.map(name => ({ name, category: category + 1 })))
  .flatMap(({ name, category }, place) =>
    ['', '·柔和', '·浓烈'].map((variation, at): Style => {
      // `place` counts the base names across all categories, so ids run on without gaps: place 0
      // gives 1 to 3, place 1 gives 4 to 6. A name inserted before others shifts the ids after it.
      const id = place * 3 + at + 1;
      return {
        id,
        category,
        name: name + variation,
        media_type: id % 9 === 0 ? 'video' : 'image',
        author_name: at === 0 ? undefined : '练习作者',
        hot: (id * 97) % 1000,
      };
    }),
  );

/** The style plaza: looks to put on the canvas, with each user's favourites and the ones used lately. */
export function addStyleRoutes({ router, site, media }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);

  const own = (lists: Record<string, number[]>, user: SiteUser) => lists[user.id] ?? [];

  // The category is taken out of the answer. Odd ids get an upright picture of 480 by 640, even
  // ones 480 by 360, and a clip has the size of its cover.
  function shown({ category: _, ...style }: Style, user: SiteUser, origin: string) {
    const picture = { width: 480, height: style.id % 2 ? 640 : 360, prompt: style.name, references: 0 };
    const cover_url = media.add(origin, 'png', 'picture', picture);
    const film = { ...picture, seconds: 3, sound: false };
    const media_url = style.media_type === 'video' ? media.add(origin, 'mp4', 'clip', film) : cover_url;
    return { ...style, media_url, cover_url, favorited: own(site.favoriteStyles, user).includes(style.id) };
  }

  router.on(
    'GET /api/styles',
    forAccount((user, { query, origin }) => {
      // `query.get` gives null for a missing parameter. Only undefined lets the default for
      // `keyword` apply, hence the conversion.
      const [category, mediaType, keyword = ''] = ['category', 'mediaType', 'keyword'].map(
        name => query.get(name) ?? undefined,
      );
      const found = styles.filter(
        style =>
          (!category || category === 'recommended' || String(style.category) === category) &&
          (!mediaType || mediaType === 'all' || style.media_type === mediaType) &&
          style.name.includes(keyword.trim()),
      );
      // `filter` has made a new array, so sorting in place leaves the catalogue's order alone.
      if (category === 'recommended') found.sort((a, b) => b.hot - a.hot);
      // The cursor is a plain offset. With 54 styles found and a limit of 24, the cursors are
      // "24", "48" and then null. A limit of 0 or one that is no number falls back to 24.
      const [first, limit] = [Number(query.get('cursor')) || 0, Number(query.get('limit')) || 24];
      const items = found.slice(first, first + limit).map(style => shown(style, user, origin));
      return succeed({ items, next_cursor: first + limit < found.length ? String(first + limit) : null });
    }),
  );
  router.on(
    'GET /api/styles/categories',
    forAccount(() => succeed({ items: categories })),
  );
  // The lists are given as functions, so that each request reads the property that `site` has at
  // that moment.
  for (const [name, lists] of [
    ['favorites', () => site.favoriteStyles],
    ['recent', () => site.recentStyles],
  ] as const) {
    router.on(
      `GET /api/styles/${name}`,
      forAccount((user, { origin }) => {
        // Keeps the order of the user's list and drops ids that no style has.
        const items = own(lists(), user).flatMap(id => styles.find(style => style.id === id) ?? []);
        return succeed({ items: items.map(style => shown(style, user, origin)), next_cursor: null });
      }),
    );
  }

  /** Puts a style at the front of a user's list, or takes it out. */
  const change = (route: string, lists: () => Record<string, number[]>, isAdded: boolean) =>
    router.on(
      route,
      forAccount((user, { params }) => {
        const id = Number(params.id);
        if (!styles.some(style => style.id === id)) return adminFailure(404, 'NOT_FOUND', '风格不存在');
        // Taking the id out first keeps it from standing twice: using 2 with the list [5, 2] gives
        // [2, 5].
        const others = own(lists(), user).filter(other => other !== id);
        lists()[user.id] = isAdded ? [id, ...others] : others;
        return succeed();
      }),
    );
  change('POST /api/styles/:id/use', () => site.recentStyles, true);
  change('POST /api/styles/:id/favorite', () => site.favoriteStyles, true);
  change('DELETE /api/styles/:id/favorite', () => site.favoriteStyles, false);
}
