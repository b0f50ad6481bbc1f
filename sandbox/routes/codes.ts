/*
 * Answers two kinds of codes: redeem codes, which add quota, and secret codes, which bind an
 * inviter, hand out rewards or fall through to searchCode. Both share isFirstUse, which keeps one
 * entry per user and code in site.usedCodes.
 */
import type { SandboxContext } from '../context';
import { searchCode } from '../referral/codes';
import { forUser, refuse, succeed } from '../site/access';
import { addGift, redeemCodes, secretCodes } from '../site/rewards';
import type { SiteUser } from '../site/state';

const posterDrawing = `<svg xmlns="http://www.w3.org/2000/svg" width="720" height="300">
  <rect width="720" height="300" fill="#27335c"/><circle cx="540" cy="110" r="56" fill="#f4c66b"/>
  <path d="M0 300 190 110 330 240 430 170 720 300Z" fill="#151b33"/>
</svg>`;

/** Redeem codes, and the search for secret codes. Every account can use each of them once. */
export function addCodeRoutes({ router, site }: SandboxContext): void {
  // Tests and records in one go, so call it only once the code is known to be valid; a second call
  // for the same user and code gives false.
  function isFirstUse(user: SiteUser, code: string): boolean {
    const use = `${user.id} ${code}`;
    if (site.usedCodes.includes(use)) return false;
    site.usedCodes.push(use);
    return true;
  }

  router.on(
    'POST /api/user/topup',
    forUser(site, (user, request) => {
      const { key = '' } = request.json<{ key?: string }>();
      const quota = redeemCodes[key];
      // The key comes from the request, and on a plain object a name like "toString" would find an
      // inherited function, hence the test for a number.
      if (typeof quota !== 'number') return refuse('无效的兑换码');
      if (!isFirstUse(user, key)) return refuse('该兑换码已被使用');
      addGift(site, user, key, quota);
      return succeed(quota);
    }),
  );

  function search(user: SiteUser, code: string | undefined, poster: Buffer) {
    if (code === secretCodes.binding) {
      return isFirstUse(user, code)
        ? { result: 'bound', message: '暗号有效', inviter: { display_name: '练习推广员' } }
        : { result: 'already_bound', message: '你已经绑定过上级了' };
    }
    // Codes other than the two fixed ones go to searchCode; its empty result becomes "not_found".
    if (code !== secretCodes.withRewards) {
      return searchCode(site, user, code) ?? { result: 'not_found', message: '没有找到这个暗号' };
    }
    const blocks = [
      { type: 'text', label: '提示词', text: '月夜群山，远景，冷色调\n胶片颗粒，缓慢推镜' },
      { type: 'text_note', text: '复制后粘贴到生成栏即可使用' },
      { type: 'image', label: '练习海报', image: `data:image/png;base64,${poster.toString('base64')}` },
    ];
    // A repeated search still answers "rewards", but marked as claimed and without the contents.
    const reward = isFirstUse(user, code) ? { claimed: false, blocks } : { claimed: true, blocks: [] };
    return { result: 'rewards', message: '', rewards: [{ title: '新人礼包', ...reward }] };
  }
  router.on('POST /api/user/secret_code/search', async request => {
    // Loaded when it draws: where the system blocks its library, all else still works.
    const { default: sharp } = await import('sharp');
    // Drawn before forUser is called, so that search itself can stay synchronous and nothing comes
    // between testing and recording a use.
    const poster = await sharp(Buffer.from(posterDrawing)).png().toBuffer();
    const { code } = request.json<{ code?: string }>();
    return forUser(site, user => succeed(search(user, code, poster)))(request);
  });
}
