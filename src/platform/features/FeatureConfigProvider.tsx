import {
  createContext,
  type ReactNode,
  use,
  useEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react';
import { listen } from '@/common/listen';
import { timeBootStep } from '../bootTiming';
import { getCurrentConfigs, subscribeConfigs } from './currentConfigs';
import type { FeatureConfigs } from './defaults';
import { createConfigRefresher } from './refreshConfigs';

interface FeatureConfigContext {
  configs: FeatureConfigs;
  setUserId(id: number | undefined): void;
}

const Context = createContext<FeatureConfigContext | undefined>(undefined);

/** Fetches the feature configuration at the start and, at most once a minute, when the user comes back to the window. */
export function FeatureConfigProvider({
  userId,
  children,
}: {
  /** The account that is logged in. The first fetch already names it. */
  userId?: number;
  children: ReactNode;
}) {
  const configs = useSyncExternalStore(subscribeConfigs, getCurrentConfigs);
  const [refresher] = useState(createConfigRefresher);

  useEffect(() => void refresher.setUserId(userId), [refresher, userId]);
  useEffect(() => {
    void timeBootStep('feature-config-refresh', () => refresher.refresh(true));
    return listen(window, 'focus', () => refresher.refresh());
  }, [refresher]);

  const value = useMemo(
    () => ({ configs, setUserId: (id: number | undefined) => void refresher.setUserId(id) }),
    [configs, refresher],
  );
  return <Context value={value}>{children}</Context>;
}

function useFeatureConfigs(): FeatureConfigContext {
  const context = use(Context);
  if (!context) throw new Error('useFeature must be used within FeatureConfigProvider');
  return context;
}

/** The present value of one feature. */
export const useFeature = <Key extends keyof FeatureConfigs>(key: Key): FeatureConfigs[Key] =>
  useFeatureConfigs().configs[key];
