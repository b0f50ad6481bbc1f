/*
 * Mounts the promoter routes under /api/user/promoter for logged-in users. Nothing is stored about
 * who belongs to a promoter: each answer works it out from the invites, whose link or code id
 * leads to a promoter, with 0 for invites that lead to none. One shared helper counts invites and
 * sums rebates for the summary, the list, the materials and the invitees, so these agree with each
 * other. It brings the user's rebates up to date first, which means that even GET requests here
 * can change the site's state.
 */
import type { SandboxContext } from '../context';
import type { SandboxRequest } from '../router';
import { forUser, pageOf, refuse, succeed } from '../site/access';
import { type SiteUser, secret } from '../site/state';
import { applyCode } from './codes';
import { invitesOf, isEffective, nowSeconds, updateRebates } from './rebates';
import type { Invite } from './state';

/**
 * Missing and null fields become an empty string and numbers become text, so callers can trim
 * whatever the body held.
 */
const trimmedField = (value: unknown) => String(value ?? '').trim();

/** Promoters are names of the user's own for who brought whom: each has links and secret codes. */
export function addPromoterRoutes({ router, site }: SandboxContext): void {
  type Handler = (user: SiteUser, request: SandboxRequest) => ReturnType<typeof succeed>;
  const on = (route: string, handler: Handler) => {
    // The space in a route must stay even when no path follows: 'POST ' splits into 'POST' and '',
    // which mounts the handler at /api/user/promoter itself.
    const [method, path] = route.split(' ');
    router.on(`${method} /api/user/promoter${path}`, forUser(site, handler));
  };

  // A link is looked up before a code. A code without a promoter falls through to 0, and once it
  // is given one, the invites it brought earlier count for that promoter too.
  const promoterOf = ({ link, code }: Invite) =>
    site.referral.links.find(({ id }) => id === link)?.promoter ??
    site.referral.codes.find(({ id }) => id === code)?.promoter ??
    0;

  /** The figures of the invites that fit. */
  function figures(user: SiteUser, fits: (invite: Invite & { id: number }) => boolean) {
    // Only direct invitees pass, so an agent's level 2 rebates, whose payer was invited by someone
    // else, never enter these sums.
    const invites = invitesOf(site, user.id).filter(fits);
    const ids = invites.map(({ id }) => id);
    // updateRebates unlocks or forfeits as of now before the sum is taken. Locked and forfeited
    // rebates are left out, so revenue can grow without a new top-up when a higher tier unlocks an
    // old one.
    const earned = updateRebates(site, user.id).filter(
      ({ invitee, status }) => ids.includes(invitee) && ['settled', 'unlocked'].includes(status),
    );
    return {
      invited: invites.length,
      effective: ids.filter(id => isEffective(site, id)).length,
      revenue_quota: earned.reduce((sum, { rebate_quota }) => sum + rebate_quota, 0),
    };
  }

  const ownPromoters = (user: SiteUser) => site.referral.promoters.filter(({ userId }) => userId === user.id);
  // An id that is no number becomes NaN, which equals nothing, so it ends like an unknown id or
  // another user's promoter: undefined.
  const findPromoter = (user: SiteUser, { params }: SandboxRequest) =>
    ownPromoters(user).find(({ id }) => id === Number(params.id));
  const unknown = () => refuse('推广员不存在');

  on('GET /summary', user =>
    succeed({ promoter_count: ownPromoters(user).length, ...figures(user, () => true) }),
  );
  on('GET /list', (user, { query }) => {
    const keyword = query.get('keyword') ?? '';
    const rows = ownPromoters(user)
      .filter(({ name }) => name.includes(keyword))
      .map(({ id, name, created_at }) => ({
        promoter_id: id,
        name,
        created_at,
        link_count: site.referral.links.filter(({ promoter }) => promoter === id).length,
        code_count: site.referral.codes.filter(({ promoter }) => promoter === id).length,
        ...figures(user, invite => promoterOf(invite) === id),
      }));
    // Users who came by the plain link belong to no promoter.
    const plain = {
      promoter_id: 0,
      name: '',
      link_count: 0,
      code_count: 0,
      created_at: 0,
      ...figures(user, invite => promoterOf(invite) === 0),
    };
    // Promoters are stored in order of creation, so reversing puts the newest first.
    const page = pageOf(rows.reverse(), query);
    // The plain row is put in after paging: it comes on top of the page size and is not counted in
    // the total. It shows on the first page only, also when p is missing, and never in a keyword
    // search.
    return succeed({
      ...page,
      items: keyword || Number(query.get('p')) > 1 ? page.items : [plain, ...page.items],
    });
  });

  const nameIn = (request: SandboxRequest) => {
    const name = trimmedField(request.json().name);
    // Spreading counts code points, so an emoji outside the basic plane is one character where
    // length would say two. Empty and overlong names both become undefined, which callers refuse.
    return name && [...name].length <= 50 ? name : undefined;
  };
  on('POST ', (user, request) => {
    const name = nameIn(request);
    if (!name) return refuse('名称不能为空，最多 50 字');
    if (ownPromoters(user).some(promoter => promoter.name === name)) return refuse('已有同名的推广员');
    // Ids are the list's length plus one. They start at 1, which leaves 0 free for "no promoter",
    // and stay unique only as long as entries are never removed.
    site.referral.promoters.push({
      id: site.referral.promoters.length + 1,
      userId: user.id,
      name,
      created_at: nowSeconds(),
    });
    return succeed();
  });

  // Before the promoters themselves: "links" is no id.
  on('PUT /links/:id', (user, request) => {
    const link = site.referral.links.find(({ id }) => id === Number(request.params.id));
    // A link holds no user id, so ownership is checked through its promoter. Another user's link
    // gets the same answer as one that does not exist.
    if (!link || !ownPromoters(user).some(({ id }) => id === link.promoter)) return refuse('链接不存在');
    link.remark = trimmedField(request.json().remark);
    return succeed();
  });
  on('PUT /codes/:id', (user, request) => {
    const code = site.referral.codes.find(
      ({ id, userId }) => id === Number(request.params.id) && userId === user.id,
    );
    if (!code) return refuse('暗号不存在');
    code.remark = trimmedField(request.json().remark);
    return succeed();
  });
  on('PUT /:id', (user, request) => {
    const promoter = findPromoter(user, request);
    const name = nameIn(request);
    if (!promoter) return unknown();
    if (!name) return refuse('名称不能为空，最多 50 字');
    promoter.name = name;
    return succeed();
  });

  on('POST /:id/links', (user, request) => {
    const promoter = findPromoter(user, request);
    if (!promoter) return unknown();
    // These eight characters are what the register page expects as `t` in its address.
    const seq = secret().slice(0, 8);
    const remark = trimmedField(request.json().remark);
    const id = site.referral.links.length + 1;
    site.referral.links.push({ id, promoter: promoter.id, seq, remark, created_at: nowSeconds() });
    return succeed({ seq });
  });
  on('POST /:id/codes', (user, request) => {
    const promoter = findPromoter(user, request);
    if (!promoter) return unknown();
    const { remark, code_id, new_code } = request.json();
    // With new_code the code is first claimed for the user and then bound by the id that comes
    // back; without it, code_id picks one they already own.
    const applied = new_code === undefined ? undefined : applyCode(site, user, trimmedField(new_code));
    if (applied && applied.result !== 'ok') return refuse(applied.message);
    // A code that has a promoter is not found here, so binding never moves it from one promoter to
    // another.
    const free = site.referral.codes.find(
      code => code.userId === user.id && !code.promoter && code.id === (applied?.item?.id ?? Number(code_id)),
    );
    if (!free) return refuse('暗号不存在，或已关联推广员');
    Object.assign(free, { promoter: promoter.id, remark: trimmedField(remark) });
    return succeed();
  });
  on('GET /unbound_codes', user =>
    succeed({
      items: site.referral.codes
        .filter(({ userId, promoter, status }) => userId === user.id && !promoter && status === 'active')
        .map(({ id, code }) => ({ id, code })),
    }),
  );

  on('GET /:id/materials', (user, request) => {
    const promoter = findPromoter(user, request);
    if (!promoter) return unknown();
    // Links and codes are brought to one shape for a single list. Links have no status of their
    // own, so they are reported as active.
    const links = site.referral.links
      .filter(link => link.promoter === promoter.id)
      .map(({ id, seq, remark, created_at }) => ({
        material_type: 'link',
        material_id: id,
        seq,
        status: 'active',
        remark,
        created_at,
        ...figures(user, ({ link }) => link === id),
      }));
    const codes = site.referral.codes
      .filter(code => code.promoter === promoter.id)
      .map(({ id, code: content, status, remark, created_at }) => ({
        material_type: 'code',
        material_id: id,
        content,
        status,
        remark,
        created_at,
        ...figures(user, ({ code }) => code === id),
      }));
    return succeed({ items: [...links, ...codes] });
  });

  on('GET /invitees', (user, { query }) => {
    const type = query.get('material_type');
    const id = Number(query.get('material_id'));
    // No type lists every invitee, 'default' those of the plain row, 'link' compares the link's
    // id, and any other type the code's.
    const rows = invitesOf(site, user.id)
      .filter(invite => {
        if (type === 'default') return promoterOf(invite) === 0;
        return !type || (type === 'link' ? invite.link : invite.code) === id;
      })
      .map(({ id: invitee, at }) => ({
        user_id: invitee,
        username: site.users.find(one => one.id === invitee)?.username,
        registered_at: at,
        effective: isEffective(site, invitee),
        revenue_quota: figures(user, ({ id }) => id === invitee).revenue_quota,
      }));
    // A missing, zero or unreadable page number is reported as 1.
    const page = Number(query.get('p')) || 1;
    return succeed({ ...pageOf(rows, query), page });
  });
}
