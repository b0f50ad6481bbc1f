/*
 * Records consents as strings of words in site.consents, such as "7 share abc" for user 7 and
 * project abc. The authorization routes read and add these strings through has and give; the
 * binding status and the agreement text are fixed answers.
 */
import type { SandboxContext } from '../context';
import { forUser, succeed } from '../site/access';
import { createAdminAccess } from '../site/adminAccess';

/** The consents by which users let others read their projects. */
export function addConsentRoutes({ router, site }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);
  // Compares whole strings, so user, kind and project must come in the same order as when given.
  const has = (...words: unknown[]) => site.consents.includes(words.join(' '));
  // Adds nothing if the consent is already there, so repeated requests don't lengthen the list.
  const give = (...words: unknown[]) => has(...words) || site.consents.push(words.join(' '));

  router.on(
    'GET /api/projects/:project/authorization',
    forAccount(({ id }, { params: { project } }) =>
      succeed({
        shareAuthorized: has(id, 'share', project),
        assetsAuthorized: has(id, 'assets', project),
        skipSharePrompt: has(id, 'unasked'),
      }),
    ),
  );
  for (const what of ['share', 'assets']) {
    router.on(
      `POST /api/projects/:project/authorization/${what}`,
      forAccount(({ id }, request) => {
        give(id, what, request.params.project);
        // Kept without a project: once set, it holds for all projects of the account.
        if (request.json().skipSharePrompt === true) give(id, 'unasked');
        return succeed();
      }),
    );
  }

  router.on(
    'GET /api/user/tavrel/bind/status',
    forUser(site, () => succeed({ bound: false, miniprogram_qr: '' })),
  );
  router.on('GET /api/tavrel/assets_agreement', () =>
    succeed({
      text: '这是练习环境的示例协议，没有法律效力。\n\n授权只记在本机的练习环境里，\n不会有任何人读取你的项目。',
    }),
  );
}
