import { type RefObject, useLayoutEffect } from 'react'
import { flavour } from '@/app/flavour'

interface Named {
  /** Whether it is a dialog or sheet. */
  modal: boolean
  current: boolean
}

/**
 * Names a layer after its title, so that people who hear the app learn where they are; the window carries the name of the
 * page. A dialog without a title is named after its first words. Some titles are drawn later than their layer.
 */
export function useSpokenName(layer: RefObject<HTMLElement | null>, { modal, current }: Named): void {
  useLayoutEffect(() => {
    const element = layer.current
    if (!element || !(modal || current)) return
    const name = () => {
      const title = element.querySelector(modal ? 'h1, h2, h3' : 'h1')
      const text = title?.textContent.trim() || title?.querySelector('img')?.alt || (modal && firstWords(element))
      if (text) element.setAttribute('aria-label', text)
      else element.removeAttribute('aria-label')
      const app = flavour.productName
      if (!modal) document.title = text && text !== app ? `${text} – ${app}` : app
    }
    name()
    const observer = new MutationObserver(name)
    observer.observe(element, { childList: true, characterData: true, subtree: true })
    return () => observer.disconnect()
  }, [layer, modal, current])
}

/** Names of buttons and numbers don't tell what a dialog is about. */
function firstWords(element: HTMLElement): string | undefined {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
    if (node instanceof Element)
      return node.matches('button, [role="button"], [aria-hidden="true"], [inert]')
        ? NodeFilter.FILTER_REJECT
        : NodeFilter.FILTER_SKIP
    return /\p{L}/u.test(node.nodeValue ?? '') ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP
  })
  return texts.nextNode()?.nodeValue?.trim()
}
