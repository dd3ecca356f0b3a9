import type { SessionScene } from '~/composables/chat/session/scene'

/** All pictures of a chat, in the order of its messages. */
export function useImages({ messages }: SessionScene) {
  const imageGalleryRef = ref<{ open: (index: number) => void } | null>(null)
  const imagesKey = computed(() => imageParts().map(({ image }) => `${image.id}:${image.url}`).join())
  const images = shallowRef<ReturnType<typeof collectImages>>([])
  // A streamed word changes the messages, but no picture: the gallery stays as it is.
  watch(imagesKey, () => { images.value = collectImages() }, { immediate: true })

  function imageParts() {
    return messages.value.flatMap(({ content }) => content.flatMap((part) => part.type === 'image' ? [part] : []))
  }

  function collectImages() {
    return imageParts().map(({ image, image_prompt: prompt }) => ({ url: image.url, preview: image.preview_url, type: image.type, prompt, name: image.name, id: image.id }))
  }

  function openImage(url: string) {
    const index = images.value.findIndex((image) => image.url === url)
    if (index >= 0) imageGalleryRef.value?.open(index)
  }

  return { imageGalleryRef, imagesKey, images, collectImages, openImage }
}
