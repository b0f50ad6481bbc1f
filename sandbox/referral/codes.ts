import type { SandboxContext } from '../context';
import { forUser, pageOf, refuse, succeed } from '../site/access';
import { secretCodes } from '../site/rewards';
import type { SiteState, SiteUser } from '../site/state';
import { bindInvite, nowSeconds } from './rebates';
import type { OwnedCode } from './state';

/** The time after which a code that nobody searched for is taken down. */
const lifeSeconds = 30 * 86_400;
const blocked = ['admin', '官方客服'];

const codeKey = (code: string) => code.trim().toLowerCase();

/** The codes in force, after those that nobody searched for have gone. */
function currentCodes({ referral }: SiteState): OwnedCode[] {
  for (const code of referral.codes) {
    if (code.status === 'active' && code.last_searched_at + lifeSeconds <= nowSeconds()) {
      Object.assign(code, { status: 'inactive', takedown_reason: 'expired', takedown_notified: 0 });
    }
  }
  return referral.codes;
}

/** Reserves a word for a user. */
export function applyCode(
  site: SiteState,
  user: SiteUser,
  code: string,
): { result: string; message: string; item?: OwnedCode } {
  if (!/^[\p{Script=Han}A-Za-z0-9]{5,10}$/u.test(code)) {
    return { result: 'invalid', message: '暗号需为 5-10 个中文、英文字母或数字' };
  }
  if (blocked.includes(codeKey(code))) return { result: 'blacklisted', message: '暗号包含敏感词，请换一个' };
  const owned = currentCodes(site).find(
    one => one.status === 'active' && codeKey(one.code) === codeKey(code),
  );
  if (owned?.userId === user.id) return { result: 'already_own', message: '你已拥有此暗号', item: owned };
  if (owned || Object.values(secretCodes).some(taken => codeKey(taken) === codeKey(code))) {
    return { result: 'taken', message: '这个暗号已被占用' };
  }
  const item: OwnedCode = {
    id: site.referral.codes.length + 1,
    userId: user.id,
    code,
    status: 'active',
    last_searched_at: nowSeconds(),
    takedown_notified: 0,
    created_at: nowSeconds(),
    remark: '',
  };
  site.referral.codes.push(item);
  return { result: 'ok', message: '申请成功', item };
}

/** Looks for a code word. Finding it counts as an invitation by its owner. Nothing for a word that nobody owns. */
export function searchCode(site: SiteState, user: SiteUser, word: string | undefined) {
  const code = currentCodes(site).find(
    one => one.status === 'active' && codeKey(one.code) === codeKey(word ?? ''),
  );
  const owner = site.users.find(({ id }) => id === code?.userId);
  if (!code || !owner) return undefined;
  code.last_searched_at = nowSeconds();
  if (owner === user) return { result: 'own', message: '这是你自己的暗号' };
  return bindInvite(site, user, { inviter: owner.id, code: code.id })
    ? { result: 'bound', message: '暗号有效', inviter: { display_name: owner.display_name } }
    : { result: 'already_bound', message: '你已经绑定过上级了' };
}

/** The words that users have reserved. */
export function addOwnCodeRoutes({ router, site }: SandboxContext): void {
  const path = '/api/user/secret_code';
  const ownCodes = (user: SiteUser) => currentCodes(site).filter(({ userId }) => userId === user.id);
  const shown = ({ userId: _, promoter: __, ...code }: OwnedCode) => code;
  const isUnread = ({ status, takedown_notified }: OwnedCode) => status === 'inactive' && !takedown_notified;

  router.on(
    `GET ${path}/list`,
    forUser(site, (user, { query }) => succeed(pageOf(ownCodes(user).map(shown).reverse(), query))),
  );
  router.on(
    `GET ${path}/unread_count`,
    forUser(site, user => succeed({ unread: ownCodes(user).filter(isUnread).length })),
  );
  router.on(
    `POST ${path}/apply`,
    forUser(site, (user, request) => {
      const { item, ...answer } = applyCode(site, user, String(request.json().code ?? '').trim());
      return succeed({ ...answer, item: item && shown(item) });
    }),
  );
  router.on(
    `POST ${path}/dismiss_all`,
    forUser(site, user => {
      for (const code of ownCodes(user).filter(isUnread)) code.takedown_notified = 1;
      return succeed();
    }),
  );
  router.on(
    `POST ${path}/:id/dismiss`,
    forUser(site, (user, { params }) => {
      const code = ownCodes(user).find(({ id }) => id === Number(params.id));
      if (!code) return refuse('暗号不存在');
      code.takedown_notified = 1;
      return succeed();
    }),
  );
}
