/*
 * Shows the rewards found for a code in a dialog, the ones still to be had first and the claimed
 * ones under their own heading. Each card lists its blocks, or just a notice once claimed.
 */
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { zLayers } from '@/kit/zLayers';
import styles from './codes.module.css';
import { RewardBlock } from './RewardBlock';
import type { Reward } from './secretCodeApi';

interface RewardSection {
  label: string;
  rewards: Reward[];
}

/**
 * A reward without a claimed flag counts as unclaimed. Empty groups are dropped, so no heading
 * stands alone.
 */
const sectionsOf = (rewards: Reward[]): RewardSection[] =>
  [
    { label: '你的奖励', rewards: rewards.filter(reward => !reward.claimed) },
    { label: '已领取', rewards: rewards.filter(reward => reward.claimed) },
  ].filter(section => section.rewards.length > 0);

/**
 * Cards are keyed by their place in the full list, not in their section: of three rewards with the
 * second claimed, the sections hold keys 0 and 2, then 1.
 */
export function RewardsModal({ rewards, onClose }: { rewards: Reward[]; onClose(): void }) {
  const footer = (
    <Button variant="primary" onClick={onClose}>
      确定
    </Button>
  );
  return (
    <Modal
      open
      onClose={onClose}
      footer={footer}
      title="领取奖励"
      width={420}
      zIndex={zLayers.BLOCKER}
      classNames={{ panel: styles.modal }}
      scrimClosable
    >
      {sectionsOf(rewards).map(section => (
        <section key={section.label} className={styles.section}>
          <h3>{section.label}</h3>
          {section.rewards.map(reward => (
            <RewardCard key={rewards.indexOf(reward)} {...reward} />
          ))}
        </section>
      ))}
    </Modal>
  );
}

/**
 * Missing or null blocks leave a card with at most its title.
 */
function RewardCard({ title, claimed, blocks }: Reward) {
  return (
    <article className={`cx-frame ${styles.reward}`}>
      {title && <h4>{title}</h4>}
      {claimed ? (
        <small>该奖励已被领取</small>
      ) : (
        blocks?.map(block => <RewardBlock key={blocks.indexOf(block)} block={block} />)
      )}
    </article>
  );
}
