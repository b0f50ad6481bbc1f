import type { SandboxContext } from '../context';
import { addInviteRoutes } from '../referral';
import * as workbenches from '../workbenches';
import { addAccountRoutes } from './account';
import { addAdminRoutes } from './admin';
import { addArkAssetRoutes } from './arkAssets';
import { addCheckinRoutes } from './checkin';
import { addCloudProjectRoutes } from './cloudProjects';
import { addCloudRecordRoutes } from './cloudRecords';
import { addCloudStoreRoutes } from './cloudStore';
import { addCodeRoutes } from './codes';
import { addConsentRoutes } from './consents';
import { addContactRoutes } from './contact';
import { addCosUploadRoutes } from './cosUploads';
import { addDockPresetRoutes } from './dockPresets';
import { addKeyProbeRoutes } from './keyProbes';
import { addLoginRoutes } from './login';
import { addMediaRoutes } from './media';
import { addModelRoutes } from './models';
import { addNoticeRoutes } from './notices';
import { addObjectStorageRoutes } from './objectStorage';
import { addPageRoutes } from './page';
import { addPaymentRoutes } from './payments';
import { addPresenceRoutes } from './presence';
import { addPriceRoutes } from './prices';
import { addProjectReportRoutes } from './projectReports';
import { addRebateRoutes } from './rebates';
import { addReleaseRoutes } from './releases';
import { addSpendingRoutes } from './spending';
import { addSupportRoutes } from './support';
import { addVoiceRoutes } from './voices';

/** Every group of routes; each service that the studio calls has its own module beside this one. */
export const routes: readonly ((context: SandboxContext) => void)[] = [
  addPageRoutes,
  addLoginRoutes,
  addAccountRoutes,
  addInviteRoutes,
  addSpendingRoutes,
  addCheckinRoutes,
  addCodeRoutes,
  addRebateRoutes,
  addContactRoutes,
  addSupportRoutes,
  addKeyProbeRoutes,
  addPaymentRoutes,
  addPriceRoutes,
  addAdminRoutes,
  addReleaseRoutes,
  addNoticeRoutes,
  addConsentRoutes,
  addVoiceRoutes,
  addDockPresetRoutes,
  addProjectReportRoutes,
  addCloudStoreRoutes,
  addCloudProjectRoutes,
  addCloudRecordRoutes,
  addPresenceRoutes,
  addCosUploadRoutes,
  addObjectStorageRoutes,
  addMediaRoutes,
  ...Object.values(workbenches),
  addModelRoutes,
  addArkAssetRoutes,
];
