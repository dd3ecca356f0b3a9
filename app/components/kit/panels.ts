export { default as ActionMenu } from '~/components/kit/ActionMenuPanel.vue'
export { default as DialogWindow } from '~/components/kit/DialogPanel.vue'
export { default as PopupCard } from '~/components/kit/PopupCardPanel.vue'
