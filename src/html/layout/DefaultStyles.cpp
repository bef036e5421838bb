#include "html/layout/DefaultStyles.h"

namespace QV::XHTML {

namespace {

constexpr std::string_view HtmlStyles = R"(
html, address, blockquote, body, dd, div, p, dl, dt, h1, h2, h3, h4, h5, h6, ol, ul, center, hr, pre, article, aside,
footer, header, hgroup, main, nav, section, figcaption, form, fieldset, legend, details, summary, dialog
{display: block}
figure {display: block; margin: 1em 40px}
pre {white-space: pre; font-family: monospace; margin: 1em 0px}
mark {background-color: yellow; color: black}
body {margin: 8px}
a:link {color: #0000EE; text-decoration: underline}
u {text-decoration: underline}
p {margin: 1em 0}
b, strong {font-weight: bold}
center {text-align: center}
i, abbr, acronym, address, cite, dfn, em, var {font-style: italic}
ins {text-decoration: underline}
sub {vertical-align: sub; font-size: smaller}
sup {vertical-align: super; font-size: smaller}
strike, del, s {text-decoration: line-through}
tt, kbd, code, samp {font-family: monospace}
h1, h2, h3, h4, h5, h6 {font-weight: bold}
h1 {margin: .67em 0; font-size: 2em}
h2 {margin: .75em 0; font-size: 1.5em}
h3 {margin: .83em 0; font-size: 1.17em}
h4 {margin: 1.12em 0}
h5 {margin: 1.5em 0; font-size: .83em}
h6 {margin: 1.67em 0; font-size: .75em}
hr {margin: 0.5em 0; text-align: center; border: 1px inset #EEE}
ol {margin: 1em 0; list-style-type: decimal; padding-left: 40px}
ul {margin: 1em 0; list-style-type: disc; padding-left: 40px}
li {display: list-item}
blockquote {margin-left: 40px; margin-right: 40px}
dl {margin: 1em 0}
dd {margin-left: 40px}
ol ul, ul ol, ul ul, ol ol {margin-top: 0px; margin-bottom: 0px}
ul ul, ol ul {list-style-type: circle}
small {font-size: smaller}
math, svg {vertical-align: baseline}
math[display='block'] {display: block; text-align: center; margin: 1em 0}
table {line-height: normal; font-weight: normal; font-size: medium; font-style: normal; text-align: left;
       border-spacing: 2px; display: table; border-width: 0}
td, th {border-color: gray; border-style: outset; border-width: 0; display: table-cell}
th {font-weight: bold; text-align: center}
tr {display: table-row}
tbody {vertical-align: middle}
mbp_nu {text-decoration: none}
mbp_pagebreak {display: block; page-break-after: always}
mbp_section {display: block; page-break-before: always}
)";

constexpr std::string_view FB2Styles = R"(
body, bodyex, section, title, epigraph, subtitle, p, div, image, v, annotation, text-author, poem {display: block}
body, bodyex {text-align: justify}
body, bodyex, section {page-break-after: always}
title, subtitle, code {text-align: left}
epigraph, text-author {text-align: right}
cite, emphasis, epigraph {font-style: italic}
code {font-family: monospace}
strong {font-weight: bold}
strikethrough {text-decoration: line-through}
sub {vertical-align: sub; font-size: smaller}
sup {vertical-align: super; font-size: smaller}
stanza {margin-top: 1em; margin-bottom: 1em}
p {text-indent: 2em}
bodyex p, subtitle > p, title > p {text-indent: initial}
a:link {color: #0000EE; text-decoration: underline}
a:link[type='note'] {vertical-align: super; font-size: 0.8em}
image {text-align: center; display: block}
body > title {font-size: 1.5em}
body > title > p:first-child {font-size: 2.5em}
body > title > p:last-child {margin-bottom: 2.5em}
body > section > title > p:first-child {font-weight: bold; font-size: 1.2em; margin-bottom: 0.8em}
body > section > title > p:last-child {margin-bottom: 1.2em}
body > section > subtitle {font-style: italic; font-size: 1.2em; margin-bottom: 0.8em}
body > section > section > title > p:first-child {font-weight: bold; margin-bottom: 0.5em}
bodyex[name='notes'] * title {font-size: 0.6em}
bodyex[name='notes'] > title {font-size: 1.2em; margin-bottom: 1em}
bodyex[name='notes'] section {page-break-after: auto; margin-bottom: 1em}
table {line-height: normal; font-weight: normal; font-size: medium; font-style: normal; text-align: left;
       border-spacing: 2px; display: table; border-width: 0}
td, th {border-color: gray; border-style: outset; border-width: 0; display: table-cell}
tr {display: table-row}
pagebreak {display: block; page-break-after: always}
)";

} // namespace

std::string_view GetDefaultStyles(bool is_fb2)
{
    return is_fb2 ? FB2Styles : HtmlStyles;
}

} // namespace QV::XHTML
