import { loadTypesetter, typeset } from '~/utils/markdown/typesetter'

/** A formula. Its source stands there until the typesetter has come, and for good when it has a mistake. */
export default defineComponent({
  name: 'FormulaText',
  props: { value: { type: String, required: true }, display: Boolean },
  setup(props) {
    const isReady = ref(false)
    void loadTypesetter().then(() => { isReady.value = true }, () => {})

    return () => {
      const markup = typeset(props.value, props.display)
      const attributes = { class: props.display ? 'md-formula' : undefined, key: `${isReady.value}` }
      return markup ? h('span', { ...attributes, innerHTML: markup }) : h('span', attributes, props.value)
    }
  },
})
