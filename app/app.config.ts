/** Colours of the ready-made controls; the next design puts its own accent in their place. */
export default defineAppConfig({
  ui: { colors: { primary: 'blue', neutral: 'zinc' } },
})
