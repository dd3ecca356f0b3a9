import { isTypesetterLoaded, loadTypesetter, typeset } from '~/utils/markdown/typesetter'

/** A formula, or its source where it has a mistake. Its place stays empty until the typesetter has come. */
export default defineComponent({
  name: 'FormulaText',
  props: { value: { type: String, required: true }, display: Boolean },
  setup(props) {
    const isLoading = ref(!isTypesetterLoaded())
    if (isLoading.value) void loadTypesetter().catch(() => {}).finally(() => { isLoading.value = false })

    return () => {
      const markup = typeset(props.value, props.display)
      const classes = { 'md-formula': props.display, 'md-waiting': isLoading.value }
      // Markup and text can't take turns in one element.
      return markup ? h('span', { key: 'formula', class: classes, innerHTML: markup }) : h('span', { key: 'source', class: classes }, props.value)
    }
  },
})
