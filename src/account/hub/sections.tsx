/*
 * Defines the hub's sections as data: each entry pairs an id, label and icon with the component
 * that draws its page. All pages are given the same props, so whatever renders them needs no case
 * for each section.
 */
import { CalendarCheck, CircleUser, LayoutDashboard, Wallet } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import { CheckinBoard } from '../wallet/checkin/CheckinBoard';
import { useCheckinAction } from '../wallet/checkin/useCheckinAction';
import { HubOverview } from './HubOverview';
import { HubProfile } from './HubProfile';
import { HubWallet } from './HubWallet';

export interface HubSection {
  id: string;
  label: string;
  icon: ReactNode;
  Page: ComponentType<{
    /** The one of the section's own tabs to begin with. */
    tab?: string;
    onGoSection(id: string): void;
    /** Closes the window. */
    onClose(): void;
  }>;
}

/**
 * The hook has to be called while a component renders, so this wrapper calls it and passes the
 * result on to the board. It makes no use of the section props.
 */
function HubCheckin() {
  return <CheckinBoard action={useCheckinAction()} />;
}

/**
 * Exported by itself as well as being the first entry of the list; both refer to the same object.
 */
export const overviewSection: HubSection = {
  id: 'overview',
  label: '总览',
  icon: <LayoutDashboard />,
  Page: HubOverview,
};

export const hubSections: HubSection[] = [
  overviewSection,
  { id: 'wallet', label: '钱包', icon: <Wallet />, Page: HubWallet },
  { id: 'checkin', label: '每日签到', icon: <CalendarCheck />, Page: HubCheckin },
  { id: 'profile', label: '个人资料', icon: <CircleUser />, Page: HubProfile },
];
