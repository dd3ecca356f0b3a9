/** The texts of a code or table block. A `…Name` is what a screen reader says in place of the label. */
export interface BlockLabels {
  copy: string
  copied: string
  download: string
  expand: string
  expandName?: string
  collapse: string
  collapseName: string
}

/** The classic design speaks Russian in both languages. */
export const CLASSIC_LABELS: BlockLabels = {
  copy: 'Скопировать', copied: 'Скопировано', download: 'Скачать',
  expand: 'Развернуть', collapse: 'Свернуть', collapseName: 'Свернуть',
}

export function useBlockLabels() {
  const { t } = useI18n()
  return computed<BlockLabels>(() => ({
    copy: t('feed.actions.copy'), copied: t('feed.actions.copied'), download: t('feed.actions.download'),
    expand: t('feed.actions.expand'), collapse: t('feed.actions.collapseEsc'), collapseName: t('feed.actions.collapse'),
  }))
}
