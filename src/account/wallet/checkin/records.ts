export interface CheckinRecord {
  /** A date key. */
  checkin_date: string;
  quota_awarded: number;
  /** The extra for a streak. */
  bonus_quota?: number;
  streak?: number;
}

export interface CheckinTotals {
  /** The check-ins of one month, the newest first. */
  records?: CheckinRecord[];
  total_quota: number;
  total_checkins: number;
  checkin_count: number;
  checked_in_today: boolean;
  streak_days?: number;
}

export interface StreakTier {
  days: number;
  quota: number;
}

export interface CheckinStatus {
  enabled?: boolean;
  stats?: CheckinTotals;
  streak_enabled?: boolean;
  /** In ascending days. */
  streak_tiers?: StreakTier[];
}

export interface CheckinAward extends Omit<CheckinRecord, 'streak'> {
  streak_days?: number;
}
