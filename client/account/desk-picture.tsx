/** Sheets on a desk, drawn from the tokens, so that every theme has its own. */
export const DeskPicture = () => (
  <svg class="tavrik-desk" viewBox="0 0 1440 900" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
    <g transform="rotate(-14 720 450) translate(-330 0)">
      <g transform="translate(-60 -260)">
        <rect class="s" x="0" y="0" width="520" height="250" rx="14" />
        <rect class="l" x="24" y="22" width="135" height="12" rx="6" />
        <rect class="k" x="24" y="62" width="152" height="56" rx="10" />
        <rect class="l" x="38" y="78" width="115" height="10" rx="5" />
        <rect class="c" data-color="orange" x="38" y="94" width="44" height="12" rx="4" />
        <rect class="k" x="24" y="130" width="152" height="104" rx="10" />
        <rect class="l" x="38" y="146" width="102" height="10" rx="5" />
        <rect class="c" data-color="orange" x="38" y="210" width="44" height="12" rx="4" />
        <rect class="k" x="192" y="62" width="152" height="104" rx="10" />
        <rect class="l" x="206" y="78" width="102" height="10" rx="5" />
        <rect class="c" data-color="teal" x="206" y="142" width="44" height="12" rx="4" />
      </g>
      <g transform="translate(484 -260)">
        <rect class="s" x="0" y="0" width="360" height="250" rx="14" />
        <rect class="l" x="24" y="22" width="94" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="127" height="12" rx="6" />
        <rect class="c" data-color="yellow" x="264" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="176" height="12" rx="6" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="175" height="12" rx="6" />
        <rect class="c" data-color="purple" x="264" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="188" height="12" rx="6" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="156" height="12" rx="6" />
        <rect class="c" data-color="yellow" x="264" y="222" width="72" height="16" rx="5" />
      </g>
      <g transform="translate(868 -260)">
        <rect class="s" x="0" y="0" width="300" height="250" rx="14" />
        <rect class="l" x="24" y="22" width="78" height="12" rx="6" />
        <rect class="c" data-color="grey" x="28" y="111" width="26" height="111" rx="5" />
        <rect class="c" data-color="grey" x="72" y="118" width="26" height="104" rx="5" />
        <rect class="c" data-color="grey" x="116" y="82" width="26" height="140" rx="5" />
        <rect class="c" data-color="grey" x="160" y="82" width="26" height="140" rx="5" />
        <rect class="c" data-color="teal" x="204" y="141" width="26" height="81" rx="5" />
      </g>
      <g transform="translate(1192 -260)">
        <rect class="s" x="0" y="0" width="560" height="250" rx="14" />
        <rect class="l" x="24" y="22" width="146" height="12" rx="6" />
        <path
          class="g"
          d="M24 62V226M97 62V226M170 62V226M243 62V226M317 62V226M390 62V226M463 62V226M536 62V226M24 62H536M24 95H536M24 128H536M24 160H536M24 193H536M24 226H536"
        />
        <rect class="c" data-color="green" x="99" y="76" width="213" height="16" rx="5" />
        <rect class="c" data-color="sky" x="26" y="109" width="140" height="16" rx="5" />
        <rect class="c" data-color="sky" x="99" y="141" width="213" height="16" rx="5" />
        <rect class="c" data-color="orange" x="172" y="174" width="213" height="16" rx="5" />
        <rect class="c" data-color="sky" x="99" y="207" width="213" height="16" rx="5" />
      </g>
      <g transform="translate(1776 -260)">
        <rect class="s" x="0" y="0" width="360" height="250" rx="14" />
        <rect class="l" x="24" y="22" width="94" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="146" height="12" rx="6" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="199" height="12" rx="6" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="140" height="12" rx="6" />
        <rect class="c" data-color="ocean" x="264" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="201" height="12" rx="6" />
        <rect class="c" data-color="violet" x="264" y="182" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="145" height="12" rx="6" />
      </g>
      <g transform="translate(-156 14)">
        <rect class="s" x="0" y="0" width="330" height="330" rx="14" />
        <rect class="k" x="28" y="145" width="122" height="40" rx="10" />
        <rect class="l" x="44" y="159" width="70" height="12" rx="6" />
        <path class="b" data-color="sky" d="M150 165C210 165 200 66 256 66H290" />
        <rect class="l" x="256" y="40" width="24" height="18" rx="9" />
        <path class="b" data-color="violet" d="M150 165C210 165 200 132 256 132H290" />
        <rect class="l" x="256" y="106" width="24" height="18" rx="9" />
        <path class="b" data-color="orange" d="M150 165C210 165 200 205 256 205H290" />
        <rect class="l" x="256" y="179" width="24" height="18" rx="9" />
        <path class="b" data-color="lime" d="M150 165C210 165 200 271 256 271H290" />
        <rect class="l" x="256" y="245" width="24" height="18" rx="9" />
      </g>
      <g transform="translate(198 14)">
        <rect class="s" x="0" y="0" width="560" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="146" height="12" rx="6" />
        <path
          class="g"
          d="M24 62V306M97 62V306M170 62V306M243 62V306M317 62V306M390 62V306M463 62V306M536 62V306M24 62H536M24 111H536M24 160H536M24 208H536M24 257H536M24 306H536"
        />
        <rect class="c" data-color="green" x="99" y="82" width="140" height="16" rx="5" />
        <rect class="c" data-color="green" x="172" y="131" width="213" height="16" rx="5" />
        <rect class="c" data-color="violet" x="245" y="180" width="140" height="16" rx="5" />
        <rect class="c" data-color="sky" x="172" y="229" width="213" height="16" rx="5" />
        <rect class="c" data-color="violet" x="172" y="278" width="213" height="16" rx="5" />
      </g>
      <g transform="translate(782 14)">
        <rect class="s" x="0" y="0" width="420" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="109" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="168" height="12" rx="6" />
        <rect class="c" data-color="orange" x="324" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="192" height="12" rx="6" />
        <rect class="c" data-color="orange" x="324" y="102" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="167" height="12" rx="6" />
        <rect class="c" data-color="purple" x="324" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="132" height="12" rx="6" />
        <rect class="c" data-color="violet" x="324" y="182" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="169" height="12" rx="6" />
        <circle class="o" cx="32" cy="270" r="8" />
        <rect class="l" x="52" y="264" width="127" height="12" rx="6" />
        <rect class="c" data-color="orange" x="324" y="262" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="310" r="8" />
        <rect class="l" x="52" y="304" width="197" height="12" rx="6" />
      </g>
      <g transform="translate(1226 14)">
        <rect class="s" x="0" y="0" width="540" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="140" height="12" rx="6" />
        <rect class="k" x="24" y="62" width="152" height="72" rx="10" />
        <rect class="l" x="38" y="78" width="104" height="10" rx="5" />
        <rect class="c" data-color="violet" x="38" y="110" width="44" height="12" rx="4" />
        <rect class="k" x="192" y="62" width="152" height="104" rx="10" />
        <rect class="l" x="206" y="78" width="114" height="10" rx="5" />
        <rect class="c" data-color="magenta" x="206" y="142" width="44" height="12" rx="4" />
        <rect class="k" x="360" y="62" width="152" height="104" rx="10" />
        <rect class="l" x="374" y="78" width="93" height="10" rx="5" />
        <rect class="c" data-color="violet" x="374" y="142" width="44" height="12" rx="4" />
        <rect class="k" x="360" y="178" width="152" height="56" rx="10" />
        <rect class="l" x="374" y="194" width="84" height="10" rx="5" />
        <rect class="c" data-color="teal" x="374" y="210" width="44" height="12" rx="4" />
      </g>
      <g transform="translate(1790 14)">
        <rect class="s" x="0" y="0" width="300" height="330" rx="14" />
        <rect class="n" data-color="yellow" x="0" y="0" width="300" height="330" rx="14" />
        <rect class="l" x="24" y="28" width="210" height="12" rx="6" />
        <rect class="l" x="24" y="52" width="240" height="12" rx="6" />
        <rect class="l" x="24" y="76" width="180" height="12" rx="6" />
      </g>
      <g transform="translate(-252 368)">
        <rect class="s" x="0" y="0" width="420" height="300" rx="14" />
        <rect class="l" x="24" y="22" width="109" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="179" height="12" rx="6" />
        <rect class="c" data-color="orange" x="324" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="229" height="12" rx="6" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="165" height="12" rx="6" />
        <rect class="c" data-color="violet" x="324" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="179" height="12" rx="6" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="233" height="12" rx="6" />
        <rect class="c" data-color="purple" x="324" y="222" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="270" r="8" />
        <rect class="l" x="52" y="264" width="120" height="12" rx="6" />
        <rect class="c" data-color="orange" x="324" y="262" width="72" height="16" rx="5" />
      </g>
      <g transform="translate(192 368)">
        <rect class="s" x="0" y="0" width="300" height="300" rx="14" />
        <rect class="k" x="28" y="130" width="122" height="40" rx="10" />
        <rect class="l" x="44" y="144" width="70" height="12" rx="6" />
        <path class="b" data-color="sky" d="M150 150C210 150 200 60 256 60H260" />
        <path class="b" data-color="violet" d="M150 150C210 150 200 120 256 120H260" />
        <path class="b" data-color="orange" d="M150 150C210 150 200 186 256 186H260" />
        <path class="b" data-color="lime" d="M150 150C210 150 200 246 256 246H260" />
      </g>
      <g transform="translate(516 368)">
        <rect class="s" x="0" y="0" width="560" height="300" rx="14" />
        <rect class="l" x="24" y="22" width="146" height="12" rx="6" />
        <rect class="c" data-color="orange" x="24" y="66" width="235" height="20" rx="5" />
        <rect class="c" data-color="violet" x="95" y="98" width="130" height="20" rx="5" />
        <rect class="c" data-color="violet" x="138" y="130" width="175" height="20" rx="5" />
        <rect class="c" data-color="lime" x="214" y="162" width="195" height="20" rx="5" />
        <rect class="c" data-color="violet" x="274" y="194" width="95" height="20" rx="5" />
        <rect class="c" data-color="lime" x="359" y="226" width="110" height="20" rx="5" />
        <rect class="c" data-color="lime" x="440" y="258" width="96" height="20" rx="5" />
      </g>
      <g transform="translate(1100 368)">
        <rect class="s" x="0" y="0" width="360" height="300" rx="14" />
        <rect class="l" x="24" y="22" width="94" height="12" rx="6" />
        <rect class="c" data-color="grey" x="28" y="73" width="26" height="199" rx="5" />
        <rect class="c" data-color="grey" x="72" y="79" width="26" height="193" rx="5" />
        <rect class="c" data-color="grey" x="116" y="110" width="26" height="162" rx="5" />
        <rect class="c" data-color="grey" x="160" y="165" width="26" height="107" rx="5" />
        <rect class="c" data-color="grey" x="204" y="192" width="26" height="80" rx="5" />
        <rect class="c" data-color="grey" x="248" y="116" width="26" height="156" rx="5" />
        <rect class="c" data-color="teal" x="292" y="91" width="26" height="181" rx="5" />
      </g>
      <g transform="translate(1484 368)">
        <rect class="s" x="0" y="0" width="460" height="300" rx="14" />
        <rect class="l" x="24" y="22" width="120" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="184" height="12" rx="6" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="185" height="12" rx="6" />
        <rect class="c" data-color="ocean" x="364" y="102" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="177" height="12" rx="6" />
        <rect class="c" data-color="yellow" x="364" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="175" height="12" rx="6" />
        <rect class="c" data-color="green" x="364" y="182" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="156" height="12" rx="6" />
        <rect class="c" data-color="purple" x="364" y="222" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="270" r="8" />
        <rect class="l" x="52" y="264" width="266" height="12" rx="6" />
        <rect class="c" data-color="purple" x="364" y="262" width="72" height="16" rx="5" />
      </g>
      <g transform="translate(-348 692)">
        <rect class="s" x="0" y="0" width="560" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="146" height="12" rx="6" />
        <path
          class="g"
          d="M24 62V306M97 62V306M170 62V306M243 62V306M317 62V306M390 62V306M463 62V306M536 62V306M24 62H536M24 111H536M24 160H536M24 208H536M24 257H536M24 306H536"
        />
        <rect class="c" data-color="teal" x="245" y="82" width="140" height="16" rx="5" />
        <rect class="c" data-color="sky" x="26" y="131" width="140" height="16" rx="5" />
        <rect class="c" data-color="sky" x="245" y="180" width="213" height="16" rx="5" />
        <rect class="c" data-color="orange" x="26" y="229" width="140" height="16" rx="5" />
        <rect class="c" data-color="sky" x="172" y="278" width="213" height="16" rx="5" />
      </g>
      <g transform="translate(236 692)">
        <rect class="s" x="0" y="0" width="380" height="330" rx="14" />
        <rect class="k" x="28" y="145" width="122" height="40" rx="10" />
        <rect class="l" x="44" y="159" width="70" height="12" rx="6" />
        <path class="b" data-color="sky" d="M150 165C210 165 200 66 256 66H340" />
        <rect class="l" x="256" y="40" width="74" height="18" rx="9" />
        <path class="b" data-color="violet" d="M150 165C210 165 200 132 256 132H340" />
        <rect class="l" x="256" y="106" width="74" height="18" rx="9" />
        <path class="b" data-color="orange" d="M150 165C210 165 200 205 256 205H340" />
        <rect class="l" x="256" y="179" width="74" height="18" rx="9" />
        <path class="b" data-color="lime" d="M150 165C210 165 200 271 256 271H340" />
        <rect class="l" x="256" y="245" width="74" height="18" rx="9" />
      </g>
      <g transform="translate(640 692)">
        <rect class="s" x="0" y="0" width="540" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="140" height="12" rx="6" />
        <rect class="k" x="24" y="62" width="152" height="72" rx="10" />
        <rect class="l" x="38" y="78" width="110" height="10" rx="5" />
        <rect class="c" data-color="orange" x="38" y="110" width="44" height="12" rx="4" />
        <rect class="k" x="24" y="146" width="152" height="56" rx="10" />
        <rect class="l" x="38" y="162" width="94" height="10" rx="5" />
        <rect class="c" data-color="sky" x="38" y="178" width="44" height="12" rx="4" />
        <rect class="k" x="24" y="214" width="152" height="104" rx="10" />
        <rect class="l" x="38" y="230" width="94" height="10" rx="5" />
        <rect class="c" data-color="orange" x="38" y="294" width="44" height="12" rx="4" />
        <rect class="k" x="192" y="62" width="152" height="72" rx="10" />
        <rect class="l" x="206" y="78" width="87" height="10" rx="5" />
        <rect class="c" data-color="teal" x="206" y="110" width="44" height="12" rx="4" />
        <rect class="k" x="360" y="62" width="152" height="104" rx="10" />
        <rect class="l" x="374" y="78" width="115" height="10" rx="5" />
        <rect class="c" data-color="teal" x="374" y="142" width="44" height="12" rx="4" />
      </g>
      <g transform="translate(1204 692)">
        <rect class="s" x="0" y="0" width="420" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="109" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="121" height="12" rx="6" />
        <rect class="c" data-color="ocean" x="324" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="209" height="12" rx="6" />
        <rect class="c" data-color="violet" x="324" y="102" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="135" height="12" rx="6" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="131" height="12" rx="6" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="119" height="12" rx="6" />
        <rect class="c" data-color="purple" x="324" y="222" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="270" r="8" />
        <rect class="l" x="52" y="264" width="142" height="12" rx="6" />
        <circle class="o" cx="32" cy="310" r="8" />
        <rect class="l" x="52" y="304" width="143" height="12" rx="6" />
        <rect class="c" data-color="orange" x="324" y="302" width="72" height="16" rx="5" />
      </g>
      <g transform="translate(1648 692)">
        <rect class="s" x="0" y="0" width="300" height="330" rx="14" />
        <rect class="l" x="24" y="22" width="78" height="12" rx="6" />
        <rect class="c" data-color="grey" x="28" y="175" width="26" height="127" rx="5" />
        <rect class="c" data-color="grey" x="72" y="73" width="26" height="229" rx="5" />
        <rect class="c" data-color="grey" x="116" y="182" width="26" height="120" rx="5" />
        <rect class="c" data-color="grey" x="160" y="134" width="26" height="168" rx="5" />
        <rect class="c" data-color="teal" x="204" y="115" width="26" height="187" rx="5" />
      </g>
      <g transform="translate(-444 1046)">
        <rect class="s" x="0" y="0" width="400" height="260" rx="14" />
        <rect class="l" x="24" y="22" width="104" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="160" height="12" rx="6" />
        <rect class="c" data-color="violet" x="304" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="140" height="12" rx="6" />
        <rect class="c" data-color="purple" x="304" y="102" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="130" height="12" rx="6" />
        <rect class="c" data-color="ocean" x="304" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="127" height="12" rx="6" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="184" height="12" rx="6" />
      </g>
      <g transform="translate(-20 1046)">
        <rect class="s" x="0" y="0" width="560" height="260" rx="14" />
        <rect class="l" x="24" y="22" width="146" height="12" rx="6" />
        <rect class="c" data-color="violet" x="24" y="66" width="102" height="20" rx="5" />
        <rect class="c" data-color="orange" x="93" y="98" width="173" height="20" rx="5" />
        <rect class="c" data-color="orange" x="183" y="130" width="101" height="20" rx="5" />
        <rect class="c" data-color="violet" x="232" y="162" width="91" height="20" rx="5" />
        <rect class="c" data-color="violet" x="287" y="194" width="104" height="20" rx="5" />
        <rect class="c" data-color="lime" x="329" y="226" width="207" height="20" rx="5" />
      </g>
      <g transform="translate(564 1046)">
        <rect class="s" x="0" y="0" width="360" height="260" rx="14" />
        <rect class="l" x="24" y="22" width="94" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="193" height="12" rx="6" />
        <rect class="c" data-color="yellow" x="264" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="172" height="12" rx="6" />
        <rect class="c" data-color="green" x="264" y="102" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="145" height="12" rx="6" />
        <rect class="c" data-color="green" x="264" y="142" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="162" height="12" rx="6" />
        <rect class="c" data-color="ocean" x="264" y="182" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="169" height="12" rx="6" />
        <rect class="c" data-color="purple" x="264" y="222" width="72" height="16" rx="5" />
      </g>
      <g transform="translate(948 1046)">
        <rect class="s" x="0" y="0" width="420" height="260" rx="14" />
        <rect class="k" x="28" y="110" width="122" height="40" rx="10" />
        <rect class="l" x="44" y="124" width="70" height="12" rx="6" />
        <path class="b" data-color="sky" d="M150 130C210 130 200 52 256 52H380" />
        <rect class="l" x="256" y="26" width="114" height="18" rx="9" />
        <path class="b" data-color="violet" d="M150 130C210 130 200 104 256 104H380" />
        <rect class="l" x="256" y="78" width="114" height="18" rx="9" />
        <path class="b" data-color="orange" d="M150 130C210 130 200 161 256 161H380" />
        <rect class="l" x="256" y="135" width="114" height="18" rx="9" />
        <path class="b" data-color="lime" d="M150 130C210 130 200 213 256 213H380" />
        <rect class="l" x="256" y="187" width="114" height="18" rx="9" />
      </g>
      <g transform="translate(1392 1046)">
        <rect class="s" x="0" y="0" width="400" height="260" rx="14" />
        <rect class="l" x="24" y="22" width="104" height="12" rx="6" />
        <circle class="o" cx="32" cy="70" r="8" />
        <rect class="l" x="52" y="64" width="213" height="12" rx="6" />
        <rect class="c" data-color="green" x="304" y="62" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="110" r="8" />
        <rect class="l" x="52" y="104" width="170" height="12" rx="6" />
        <rect class="c" data-color="purple" x="304" y="102" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="150" r="8" />
        <rect class="l" x="52" y="144" width="155" height="12" rx="6" />
        <circle class="o" cx="32" cy="190" r="8" />
        <rect class="l" x="52" y="184" width="153" height="12" rx="6" />
        <rect class="c" data-color="yellow" x="304" y="182" width="72" height="16" rx="5" />
        <circle class="o" cx="32" cy="230" r="8" />
        <rect class="l" x="52" y="224" width="201" height="12" rx="6" />
        <rect class="c" data-color="yellow" x="304" y="222" width="72" height="16" rx="5" />
      </g>
    </g>
  </svg>
)
