/*
 * Draws a footer with a logo and columns of links, fitted to its own measured width. The width
 * reaches footerMeasures, whose result decides between the wide and the narrow arrangement and
 * sets the gaps. Before the element is measured the width is 0, which gives the narrow form; the
 * measuring then renders it again before the first paint. Columns are built in full first and
 * filtered afterwards, so an absent address needs no special case where the links are listed.
 */
import { useRef } from 'react'
import { flavour } from '@/app/flavour'
import { assetUrl } from '@/gui_widgets/images/svgAsset'
import { themeMode } from '@/gui_widgets/theme/theme'
import { useTexts } from '@/l10n/useTexts'
import { useValue } from '@/platform/notifier'
import { clamp } from '@/platform/numbers'
import { legalAddress, openWebViewPage, webAddressOf } from '@/remote_ui/view/openUrl'
import { useSize } from '@/remote_ui/widgets/useSize'
import styles from '@/remote_ui/widgets/views/ContentFooter.module.css'

interface ContentFooterProps {
  leftPadding: number
  topPadding: number
  bottomPadding: number
  columnSpacing: number
  titleSpacing: number
  itemSpacing: number
}

/**
 * The title goes to the page that the link opens; without one the text serves for both.
 */
interface Link {
  text: string
  title?: string
  address: string
}

/**
 * Shown as written, and in lower case also the last part of each page's address, so changing a
 * name changes its link.
 */
const siblingApps = ['Tavimo', 'Snipora', 'Movanta', 'Visagio']
const logoWidth = 150

/** Measures of the footer in a place of this width. Spaces shrink towards phones. */
export function footerMeasures(
  width: number,
  { leftPadding, columnSpacing }: Pick<ContentFooterProps, 'leftPadding' | 'columnSpacing'>,
) {
  const share = clamp(width / 1440)
  // The lower bound is never above the given padding: 80 can shrink to 16, while 10 stays 10 at
  // each width. The gap below works alike with 12.
  const side = clamp(leftPadding * share, Math.min(16, leftPadding), leftPadding)
  const gap = clamp(columnSpacing * share, Math.min(12, columnSpacing), columnSpacing)
  const columnWidth = clamp(280 * share, 160, 280)
  const inner = width - 2 * side
  // The 250 covers the logo's 150 and the 100 that afterLogo adds at least. At width 720 with
  // padding 80 and spacing 40, side is 40, gap 20 and inner 640, so the row gets min(860, 1200,
  // 390) = 390 and fills the rest exactly. When room is left over, half of it goes before the row.
  const rowWidth = Math.min(3 * gap + 800, 1200, Math.max(0, inner - 250))
  return {
    side,
    gap,
    lineGap: clamp(23 * share, 16, 23),
    columnWidth,
    wide: inner >= gap + logoWidth + 2 * columnWidth,
    rowWidth,
    afterLogo: Math.max(0, (inner - 250 - rowWidth) / 2) + 100,
  }
}

/** The maker's logo, other apps and pages. Links without an address in the build settings are left out. */
export function ContentFooter(props: ContentFooterProps) {
  const host = useRef<HTMLElement>(null)
  const { width } = useSize(host)
  const texts = useTexts('common')
  const theme = useValue(themeMode())

  // Joined without a slash between, so the site's address has to end with one.
  const page = (path: string) => `${flavour.webSite}${path}`
  const { instagram, x, linkedin } = flavour.socialProfiles
  const columns: { title: string; links: Link[] }[] = [
    {
      title: texts.apps,
      links: siblingApps.map((name) => ({
        text: name,
        title: texts.apps,
        address: page(`apps/${name.toLowerCase()}`),
      })),
    },
    {
      title: texts.company,
      links: [
        { text: texts.careers, address: page('careers/') },
        { text: texts.contact, address: page('contact/') },
        { text: texts.aboutUs, address: page('about/') },
      ],
    },
    {
      title: texts.followUs,
      links: [
        { text: 'Instagram', address: instagram },
        { text: 'X (Twitter)', address: x },
        { text: 'Linkedin', address: linkedin },
      ],
    },
    {
      title: texts.legal,
      links: [
        { text: texts.privacyPolicy, address: legalAddress('privacy') },
        { text: texts.termsOfUse, address: legalAddress('terms') },
      ],
    },
  ]
  // A column whose links all drop out goes too, so no heading stands alone.
  const shown = columns
    .map(({ title, links }) => ({ title, links: links.filter(({ address }) => webAddressOf(address)) }))
    .filter(({ links }) => links.length > 0)

  const { side, gap, lineGap, columnWidth, wide, rowWidth, afterLogo } = footerMeasures(width, props)
  const logo = { path: `assets/images/velmoraLogo${theme === 'dark' ? 'Dark' : 'Light'}.svg`, package: 'gui_widgets' }
  return (
    <footer ref={host} className={styles.footer}>
      <div
        className={wide ? styles.wide : styles.narrow}
        style={{ padding: `${props.topPadding}px ${side}px ${props.bottomPadding}px`, rowGap: lineGap }}
      >
        <img src={assetUrl(logo)} alt="Velmora" width={logoWidth} />
        <div
          className={styles.columns}
          style={{
            gap: `${lineGap}px ${gap}px`,
            ...(wide && { width: rowWidth, marginInlineStart: afterLogo, flexWrap: 'nowrap' }),
          }}
        >
          {shown.map(({ title, links }) => (
            <div key={title} style={wide ? { flex: '1 1 0', maxWidth: 200 } : { width: columnWidth }}>
              <h3 style={{ marginBottom: props.titleSpacing }}>{title}</h3>
              <ul className={styles.links} style={{ gap: props.itemSpacing }}>
                {links.map(({ text, title = text, address }) => (
                  <li key={text}>
                    <button type="button" onClick={() => void openWebViewPage(title, address)}>
                      {text}
                    </button>
                  </li>
                ))}
              </ul>
            </div>
          ))}
        </div>
      </div>
    </footer>
  )
}
