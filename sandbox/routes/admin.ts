import { defaultFeatureConfigs, type FeatureConfigs } from '@/platform/features/defaults';
import type { SandboxContext } from '../context';
import { json } from '../router';
import { isSignedAs } from '../signature';
import { succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';

/** The sandbox offers every provider, and switches on whatever it can serve. */
const switchedOn: Partial<FeatureConfigs> = {
  'bottombar.providers.allowed': ['parlo', 'tavrel', 'volcengine', 'alibaba'],
  cloud_storage: { library: true, prompts: true, voices: true, projects: true },
  'cut.enabled': true,
  'priceQuote.enabled': true,
  'projectPresence.enabled': true,
  'qel.enabled': true,
  'qel.pluginInstaller.enabled': true,
  'qel.pluginManager.enabled': true,
  'qelCanvas.enabled': true,
  'style.plaza.enabled': true,
  'template.plaza.enabled': true,
  'template.upload.enabled': true,
  'tts.seedAudio.voiceClone.enabled': true,
  'tts.seedAudio.voiceDesign.enabled': true,
  'tts.seedAudio.voiceDesign.speakerId': 'S_practice',
};

/** The product's admin back end: feature configurations, users, and the reports of installations. */
export function addAdminRoutes({ router, site }: SandboxContext): void {
  const { signed } = createAdminAccess(site);

  router.on('GET /api/feature-configs', () =>
    json({ success: true, configs: { ...defaultFeatureConfigs, ...switchedOn, ...site.featureConfigs } }),
  );

  for (const name of ['sync', 'update-email']) {
    const answer = signed(() => succeed());
    router.on(`POST /api/users/${name}`, answer);
  }

  for (const name of ['events', 'incidents', 'heartbeat']) {
    const answer = signed(request => {
      const report = request.json<{ install_id?: string }>();
      if (!isSignedAs(request, `install:${report.install_id}`)) {
        return adminFailure(401, 'BAD_IDENTITY', '不是这台设备的上报');
      }
      // Each kind of report has a list of its own: a flood of events must not push a crash out.
      const oldest = site.reports.filter(({ path }) => path === request.path).at(-100);
      site.reports = [...site.reports.filter(kept => kept !== oldest), { path: request.path, report }];
      return succeed();
    });
    router.on(`POST /api/telemetry/${name}`, answer);
  }
}
