import { Coins, Gavel, Gift, Images, LibraryBig, Megaphone, UserPlus } from 'lucide-react';
import { useEffect } from 'react';
import { AccountHub, type AccountHubProps } from '@/account/hub/AccountHub';
import type { HubSection } from '@/account/hub/sections';
import { useFeature } from '@/platform/features/FeatureConfigProvider';
import './detailParts';
import { DistributionCentre } from './referral/centre/DistributionCentre';
import { PromotersPage } from './referral/promoters/PromotersPage';
import { LibraryTabs } from './trade/hub/LibraryTabs';
import { MyWorksTab } from './trade/hub/MyWorksTab';
import { TradesTabs } from './trade/hub/TradesTabs';
import { EarningsView } from './trade/wallet/EarningsView';
import { RebateCreditsView } from './trade/wallet/RebateCreditsView';
import { workUsed } from './using/workUsed';

const plazaSections: HubSection[] = [
  { id: 'works', label: '我的作品', icon: <Images />, Page: MyWorksTab },
  { id: 'trades', label: '我的交易', icon: <Gavel />, Page: TradesTabs },
  { id: 'library', label: '收藏与已购', icon: <LibraryBig />, Page: LibraryTabs },
  { id: 'earnings', label: '我的收益', icon: <Coins />, Page: EarningsView },
  { id: 'rebates', label: '分享返佣', icon: <Gift />, Page: RebateCreditsView },
];

const referralSections: HubSection[] = [
  { id: 'invites', label: '邀请返佣', icon: <UserPlus />, Page: DistributionCentre },
  { id: 'promoters', label: '推广员与暗号', icon: <Megaphone />, Page: PromotersPage },
];

/** The account's hub with what the marketplace adds to it. */
export function MarketHub(props: AccountHubProps) {
  const hasPlaza = useFeature('template.plaza.enabled');
  const { onClose } = props;
  // The plaza was opened from here, and the canvas lies under both.
  useEffect(() => workUsed.add(onClose), [onClose]);
  return (
    <AccountHub
      {...props}
      moreSections={hasPlaza ? [...plazaSections, ...referralSections] : referralSections}
    />
  );
}
