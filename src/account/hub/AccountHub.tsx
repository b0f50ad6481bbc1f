import { useState } from 'react';
import { GlobalModal, NavEntry } from '@/kit/dialogs/GlobalModal';
import { EmptyState } from '@/kit/status/EmptyState';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { type HubSection, hubSections, overviewSection } from './sections';

export interface AccountHubProps {
  open: boolean;
  sub: boolean;
  request?: { section?: string; tab?: string };
  onClose(): void;
  /** What later rooms add to the account's own sections. */
  moreSections?: HubSection[];
}

export function AccountHub({ open, sub, request, onClose, moreSections = [] }: AccountHubProps) {
  // The user's choice holds until another request comes.
  const [choice, setChoice] = useState<{ section: string; tab?: string; after: typeof request }>();
  const wanted = choice && choice.after === request ? choice : request;
  const goTo = (section: string) => setChoice({ section, after: request });

  const sections = [...hubSections, ...moreSections];
  const shown = sections.find(({ id }) => id === wanted?.section) ?? overviewSection;
  const nav = sections.map(section => (
    <NavEntry key={section.id} isCurrent={section === shown} onClick={() => goTo(section.id)}>
      {section.icon}
      {section.label}
    </NavEntry>
  ));
  return (
    <GlobalModal
      open={open}
      sub={sub}
      onClose={onClose}
      nav={nav}
      title="账户与权益"
      width={1080}
      height={680}
    >
      <div key={`${shown.id} ${wanted?.tab}`} className="cx-column">
        {isAccountFeatureEnabled() ? (
          <shown.Page tab={wanted?.tab} onGoSection={goTo} onClose={onClose} />
        ) : (
          <EmptyState title="请先登录账户后查看" />
        )}
      </div>
    </GlobalModal>
  );
}
