/**
 * Labels an earning; every type other than `royalty` reads as sales income.
 */
export const earningLabel = (type: string): string => (type === 'royalty' ? '原创分成' : '销售收益');
