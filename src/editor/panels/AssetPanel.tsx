import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { AssetTabRail } from './AssetTabRail';
import styles from './assetPanel.module.css';
import { useAssetPanelStore } from './assetPanelStore';
import { assetTabs } from './assetTabs';

const tabs = assetTabs.filter(tab => tab.Panel);

/** The left panel: a rail of tabs, and the panel of the chosen one. */
export function AssetPanel({ bridge }: { bridge?: WorkbenchBridge }) {
  const activeTab = useAssetPanelStore(state => state.activeTab);
  const shown = tabs.find(({ key }) => key === activeTab) ?? tabs[0];
  if (!shown?.Panel) return null;
  return (
    <div className={styles.panel}>
      <AssetTabRail tabs={tabs} activeTab={shown.key} />
      <div className={styles.content}>
        <shown.Panel key={shown.key} bridge={bridge} />
      </div>
    </div>
  );
}
